/** Protocol between applications and the service for sound and video. Each message is sent as JSON. */

/** Application of another rider in the same channel. */
export interface RemoteClient {
  /** Id of the client. Each ride has a new one. */
  clientId: string
  userId: string
  /** Id of the installation, as a member may ride on several computers. */
  deviceId: string
  /** JSON with the rider's data, see `RiderTag`. */
  tag: string
}

/** Offer or answer with which two clients connect. It contains all network addresses, so each side sends only one. */
export interface Description {
  /** Id of the connection, as there may be several between two clients. */
  connection: string
  type: 'offer' | 'answer'
  sdp: string
}

export type MediaRequest =
  /** Registers with a token that the web service has issued for this client. */
  | { ask: 'register'; token: string; tag: string }
  | { ask: 'pass'; to: string; description: Description }
  /** Leaves the channel for good. If only the socket closes, connections between riders remain. */
  | { ask: 'leave' }
  | { ask: 'pong' }

export type MediaNews =
  | { tell: 'ping' }
  /** Confirms the registration. `iceServers` help to connect riders through their routers. */
  | { tell: 'registered'; others: RemoteClient[]; iceServers: RTCIceServer[] }
  | { tell: 'came'; client: RemoteClient }
  | { tell: 'left'; clientId: string }
  | { tell: 'passed'; from: string; description: Description }
  /** The receiver of the description has left. */
  | { tell: 'absent'; connection: string }
