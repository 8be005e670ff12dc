/** Protocol between clients and the room service. Each message is sent as JSON. */

/**
 * Ports of the three stations that a client passes in this order, each with its own connection. The lobby lists the rooms;
 * riders meet in the last station. The numbers only appear in reports about blocked connections.
 */
export const stations = { name: 19093, lobby: 19090, room: 19091 } as const
export type Station = keyof typeof stations

/** Query of each connection. Clients only meet if application, version and region are equal. */
export interface Visitor {
  application: string
  version: string
  region: string
  /** Id of the installation, by which a room recognises a returning client. */
  userId: string
}

/** Milliseconds of silence after which either side regards the other as disconnected. */
export const silenceLimit = 10_000
/**
 * Milliseconds between two pings. The service sends them, because timers are slow in background pages, while messages arrive in
 * time.
 */
export const pingPause = 3000

export type Properties = Record<string, unknown>

export interface ActorRecord {
  actorNr: number
  name: string
  properties: Properties
  /** True if the client was cut off and its seat is kept. */
  isSuspended: boolean
}

export interface RoomRecord {
  name: string
  playerCount: number
  /** Largest number of clients; 0 for no limit. */
  maxPlayers: number
  isOpen: boolean
  isVisible: boolean
  properties: Properties
}

export interface JoinFlags {
  createIfNotExists?: boolean
  /** Take the seat back that this installation still has. */
  rejoin?: boolean
}

/** Options for creating a room. Times are in milliseconds. */
export interface RoomOptions {
  maxPlayers?: number
  customGameProperties?: Properties
  /** Time for which the seat of a disconnected client is kept. */
  suspendedPlayerLiveTime?: number
  emptyRoomLiveTime?: number
}

export interface EventOptions {
  targetActors?: readonly number[]
  /** Only clients that have joined this group get the event. */
  interestGroup?: number
}

/** Interest groups: an empty list means all, null none. */
type Groups = readonly number[] | null

export interface JoinRequest extends JoinFlags {
  ask: 'join'
  room: string
  options: RoomOptions
  name: string
  properties: Properties
}

export type ClientMessage =
  /** In the lobby it asks whether the room accepts this client; in the room station it joins. */
  | JoinRequest
  /** Gives up the seat. If only the connection closes, the seat is kept. */
  | { ask: 'leave' }
  | ({ ask: 'raise'; code: number; content?: unknown } & EventOptions)
  | { ask: 'actor-properties'; properties: Properties }
  | { ask: 'room-properties'; properties: Properties }
  | { ask: 'groups'; leave: Groups; join: Groups }
  | { ask: 'pong' }

export type ServiceMessage =
  | { tell: 'ping' }
  | { tell: 'rooms'; rooms: RoomRecord[] }
  | { tell: 'refused'; code: number; message: string }
  /** The lobby's confirmation that the room accepts the client. */
  | { tell: 'welcome' }
  | { tell: 'joined'; actorNr: number; isCreated: boolean; master: number; properties: Properties; actors: ActorRecord[] }
  | { tell: 'event'; code: number; content?: unknown; actorNr: number }
  /** A client has joined, returned or been cut off. `master` is the number of the current host. */
  | { tell: 'actor'; change: 'join' | 'suspend'; actor: ActorRecord; master: number }
  | { tell: 'left'; actorNr: number; master: number }
  | { tell: 'actor-properties'; actorNr: number; properties: Properties }
  | { tell: 'room-properties'; properties: Properties }

/** Codes with which the service refuses to let a client join. */
export const RoomRefusal = {
  NotFound: 404,
  /** This installation still has a seat in the room. */
  JoinFailedPeerAlreadyJoined: 32750,
  Full: 32765,
} as const
