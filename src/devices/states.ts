/** The link to a peripheral or an ANT+ device. */
export enum ConnectionState {
  Connecting = 0,
  Connected = 1,
  Disconnecting = 3,
  Disconnected = 4,
}

/** Of such devices nobody misses anything. */
export const disconnectedLikeStates: readonly ConnectionState[] = [ConnectionState.Disconnected, ConnectionState.Disconnecting]

export const isDisconnectedLike = ({ connectionState }: { readonly connectionState: ConnectionState }): boolean =>
  disconnectedLikeStates.includes(connectionState)

/** The radios that reach a device, as people see them. */
export enum NetworkType {
  Other = 0,
  Bluetooth = 1,
  Ant = 2,
  Dualband = 3,
}
