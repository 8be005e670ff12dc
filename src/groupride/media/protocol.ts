/** Messages between the application and the service for sound and video in group rides. Each is sent as JSON. */

/** The application of another rider in the same group ride. */
export interface RemoteClient {
  /** Id of the rider's application during this ride. The next ride has a new one. */
  clientId: string
  userId: string
  /** Id of the installed application, as a member may ride on several computers. */
  deviceId: string
  /** Data about the rider as JSON, see `RiderTag`. */
  tag: string
}

/**
 * Describes how to reach a rider's application (WebRTC offer or answer). It contains all network addresses, so each side sends only one.
 */
export interface Description {
  /** Id of the connection for sound and video, as there may be several between two riders. */
  connection: string
  type: 'offer' | 'answer'
  sdp: string
}

export type MediaRequest =
  /** Connects to the service for sound and video, with a token that the web service has issued for this rider. */
  | { ask: 'register'; token: string; tag: string }
  | { ask: 'pass'; to: string; description: Description }
  /** Leaves the sound and video of a group ride for good. If only the connection to the service is lost, those between riders remain. */
  | { ask: 'leave' }
  | { ask: 'pong' }

export type MediaNews =
  | { tell: 'ping' }
  /** Answer to `register`. `iceServers` are servers that help to connect riders through their routers. */
  | { tell: 'registered'; others: RemoteClient[]; iceServers: RTCIceServer[] }
  | { tell: 'came'; client: RemoteClient }
  | { tell: 'left'; clientId: string }
  | { tell: 'passed'; from: string; description: Description }
  /** The rider to whom an offer or answer was sent has left. */
  | { tell: 'absent'; connection: string }
