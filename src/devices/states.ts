/** State of the connection to a peripheral or an ANT+ device. */
export enum ConnectionState {
  Connecting = 0,
  Connected = 1,
  Disconnecting = 3,
  Disconnected = 4,
}

/** States in which a device can be removed without loss. */
export const disconnectedLikeStates: readonly ConnectionState[] = [ConnectionState.Disconnected, ConnectionState.Disconnecting]

export const isDisconnectedLike = ({ connectionState }: { readonly connectionState: ConnectionState }): boolean =>
  disconnectedLikeStates.includes(connectionState)

/** The state of the connection that the rider asked for. Numbers shared with `ConnectionState` have the same meaning. */
export enum DeviceConnectionStatus {
  Connecting = 0,
  Connected = 1,
  /** The device is out of range, but the rider wants it connected. It reconnects when it's found again. */
  Interrupted = 2,
  Disconnecting = 3,
  Disconnected = 4,
}

export const disconnectedLikeStatuses: readonly DeviceConnectionStatus[] = [
  DeviceConnectionStatus.Disconnected,
  DeviceConnectionStatus.Disconnecting,
]

export function toDeviceConnectionStatus(state: ConnectionState): DeviceConnectionStatus {
  const name = ConnectionState[state] as keyof typeof ConnectionState | undefined
  if (!name) throw new Error(`Unrecognized state ${state} ${name}`)
  return DeviceConnectionStatus[name]
}

/** Types of radio that reach a device, as shown to members. */
export enum NetworkType {
  Other = 0,
  Bluetooth = 1,
  Ant = 2,
  Dualband = 3,
}

export const isAntNetwork = (type: NetworkType): boolean => type === NetworkType.Ant || type === NetworkType.Dualband

export const isBluetoothNetwork = (type: NetworkType): boolean => type === NetworkType.Bluetooth || type === NetworkType.Dualband

/** The transport of a device. In-app devices use `Btle` or `Ant`, the embedded device service all of them. */
export enum DeviceTransport {
  Bluegiga = 0,
  Ant = 1,
  Suunto = 2,
  Any = 3,
  Unsupported = 4,
  Btle = 5,
  CompuTrainer = 6,
}

/** Result of a calibration as reported by the embedded device service. */
export enum CommandResult {
  Success = 0,
  Failure = 1,
  InProcess = 2,
}

/** Where the devices' protocols are implemented: in the application or in the native session program. */
export enum DeviceImplementation {
  InApp = 'InApp',
  Native = 'Native',
}
