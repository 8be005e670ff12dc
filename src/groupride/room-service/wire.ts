/** What clients and the room service say to each other: each message is one of these, as JSON. */

/**
 * A client passes the stations in this order, each with a connection of its own. The lobby knows all rooms; a room's riders meet in
 * the last one. The numbers stand for the stations in what is told about a network that blocks them.
 */
export const stations = { name: 19093, lobby: 19090, room: 19091 } as const
export type Station = keyof typeof stations

/** In the query of each connection. Clients meet only where application, version and region are the same. */
export interface Visitor {
  application: string
  version: string
  region: string
  /** Tells one installation from another; a room gives it back its seat. */
  userId: string
}

/** Both sides: who hears nothing for so long takes the other for gone. */
export const silenceLimit = 10_000
/** The service asks, because pages that nobody sees may have slow timers, but hear everything. */
export const pingPause = 3000

export type Properties = Record<string, unknown>

export interface ActorRecord {
  actorNr: number
  name: string
  properties: Properties
  /** Cut off, with a seat that waits. */
  isSuspended: boolean
}

export interface RoomRecord {
  name: string
  playerCount: number
  /** 0: as many as come. */
  maxPlayers: number
  isOpen: boolean
  isVisible: boolean
  properties: Properties
}

export interface JoinFlags {
  createIfNotExists?: boolean
  /** Take back the seat that this installation still has. */
  rejoin?: boolean
}

/** For the one who creates the room. Times are in milliseconds. */
export interface RoomOptions {
  maxPlayers?: number
  customGameProperties?: Properties
  /** For so long the seat of a rider waits who was cut off. */
  suspendedPlayerLiveTime?: number
  emptyRoomLiveTime?: number
}

export interface EventOptions {
  targetActors?: readonly number[]
  /** Only those who joined this group get it. */
  interestGroup?: number
}

/** An empty list stands for all groups. */
type Groups = readonly number[] | null

export interface JoinRequest extends JoinFlags {
  ask: 'join'
  room: string
  options: RoomOptions
  name: string
  properties: Properties
}

export type ClientMessage =
  /** In the lobby: whether the room would take this client. In the room: come in. */
  | JoinRequest
  /** Gives the seat up. A connection that just closes keeps it. */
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
  /** The lobby's yes. */
  | { tell: 'welcome' }
  | { tell: 'joined'; actorNr: number; isCreated: boolean; master: number; properties: Properties; actors: ActorRecord[] }
  | { tell: 'event'; code: number; content?: unknown; actorNr: number }
  /** Somebody came, was cut off or came back; `master` is the host from now on. */
  | { tell: 'actor'; change: 'join' | 'suspend'; actor: ActorRecord; master: number }
  | { tell: 'left'; actorNr: number; master: number }
  | { tell: 'actor-properties'; actorNr: number; properties: Properties }
  | { tell: 'room-properties'; properties: Properties }

/** Why a room can't be joined. */
export const RoomRefusal = {
  NotFound: 404,
  /** The installation still has a seat there. */
  JoinFailedPeerAlreadyJoined: 32750,
  Full: 32765,
} as const
