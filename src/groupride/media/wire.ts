/** What applications and the service for sound and pictures say to each other: each message is one of these, as JSON. */

/** Another rider's computer in the same channel. */
export interface RemoteClient {
  /** New with each ride. */
  clientId: string
  userId: string
  /** Tells apart the computers of one member. */
  deviceId: string
  /** What this rider's application says of itself. */
  tag: string
}

/** What two computers need to know of each other to connect. It holds all that there is to say, so one of each kind is enough. */
export interface Description {
  /** Of the connection: there may be several between the same two. */
  connection: string
  type: 'offer' | 'answer'
  sdp: string
}

export type MediaRequest =
  /** With the token that the web service gave for this client. */
  | { ask: 'register'; token: string; tag: string }
  | { ask: 'pass'; to: string; description: Description }
  /** For good. Whose connection just closes may still be seen and heard. */
  | { ask: 'leave' }
  | { ask: 'pong' }

export type MediaNews =
  | { tell: 'ping' }
  /** The servers help riders out of their home networks. */
  | { tell: 'registered'; others: RemoteClient[]; iceServers: RTCIceServer[] }
  | { tell: 'came'; client: RemoteClient }
  | { tell: 'left'; clientId: string }
  | { tell: 'passed'; from: string; description: Description }
  /** Nobody got the description. */
  | { tell: 'absent'; connection: string }
