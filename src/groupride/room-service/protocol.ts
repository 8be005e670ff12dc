/** Messages between the application and the service that connects riders in rooms. Each is sent as JSON. */

/**
 * An application connects to three parts of the service in this order: `name`, the `lobby` that lists the rooms, and the `room` where
 * riders meet. Their port numbers only appear in reports about blocked connections.
 */
export const stations = { name: 19093, lobby: 19090, room: 19091 } as const
export type Station = keyof typeof stations

/** What an application tells about itself when it connects. Riders only meet if application, version and region are equal. */
export interface Visitor {
  application: string
  version: string
  region: string
  /** Id of the installed application, by which a room recognises a rider who returns. */
  userId: string
}

/** If nothing arrives for this many milliseconds, the service and the application regard each other as disconnected. */
export const silenceLimit = 10_000
/**
 * Milliseconds between two messages that only show that the connection works. The service sends them, as timers in background pages are
 * slow.
 */
export const pingPause = 3000

export type Properties = Record<string, unknown>

export interface ActorRecord {
  actorNr: number
  name: string
  properties: Properties
  /** True if this rider has lost the connection but may return to the same place in the room. */
  isSuspended: boolean
}

export interface RoomRecord {
  name: string
  playerCount: number
  /** Largest number of riders in the room; 0 for no limit. */
  maxPlayers: number
  isOpen: boolean
  isVisible: boolean
  properties: Properties
}

export interface JoinFlags {
  createIfNotExists?: boolean
  /** True to return to the place in the room that this application had before it lost the connection. */
  rejoin?: boolean
}

/** Options for creating a room. Times are in milliseconds. */
export interface RoomOptions {
  maxPlayers?: number
  customGameProperties?: Properties
  /** Time for which a rider who has lost the connection may return to the same place in the room. */
  suspendedPlayerLiveTime?: number
  emptyRoomLiveTime?: number
}

export interface EventOptions {
  targetActors?: readonly number[]
  /** Only applications that have joined the group with this number get the message. */
  interestGroup?: number
}

/** Numbers of groups to join or leave: an empty list means all, null none. */
type Groups = readonly number[] | null

export interface JoinRequest extends JoinFlags {
  ask: 'join'
  room: string
  options: RoomOptions
  name: string
  properties: Properties
}

export type ClientMessage =
  /** Sent to the lobby, it asks whether the room accepts this rider. Sent to the room, it enters it. */
  | JoinRequest
  /** Leaves the room for good. A rider whose connection is only lost may return. */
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
  /** Answer of the lobby: the room accepts this rider. */
  | { tell: 'welcome' }
  | { tell: 'joined'; actorNr: number; isCreated: boolean; master: number; properties: Properties; actors: ActorRecord[] }
  | { tell: 'event'; code: number; content?: unknown; actorNr: number }
  /** Someone has entered the room, returned, or lost the connection. `master` is the number of the current host. */
  | { tell: 'actor'; change: 'join' | 'suspend'; actor: ActorRecord; master: number }
  | { tell: 'left'; actorNr: number; master: number }
  | { tell: 'actor-properties'; actorNr: number; properties: Properties }
  | { tell: 'room-properties'; properties: Properties }

/** Reasons why the service doesn't let a rider into a room. The numbers are sent as error codes. */
export const RoomRefusal = {
  NotFound: 404,
  /** The room still has a place for this application, which it had before it lost the connection. */
  JoinFailedPeerAlreadyJoined: 32750,
  Full: 32765,
} as const
