/** State of the connection to a Bluetooth or ANT+ device. */
export enum ConnectionState {
  Connecting = 0,
  Connected = 1,
  Disconnecting = 3,
  Disconnected = 4,
}

/** Connection states in which a device can be removed from the list without ending a connection. */
export const disconnectedLikeStates: readonly ConnectionState[] = [ConnectionState.Disconnected, ConnectionState.Disconnecting]

export const isDisconnectedLike = ({ connectionState }: { readonly connectionState: ConnectionState }): boolean =>
  disconnectedLikeStates.includes(connectionState)

/**
 * State of a device's connection that also says whether the rider wants it. Numbers shared with `ConnectionState` have
 * the same meaning.
 */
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

/** By which type of radio a device is reached, as shown to members. */
export enum NetworkType {
  Other = 0,
  Bluetooth = 1,
  Ant = 2,
  Dualband = 3,
}

export const isAntNetwork = (type: NetworkType): boolean => type === NetworkType.Ant || type === NetworkType.Dualband

export const isBluetoothNetwork = (type: NetworkType): boolean => type === NetworkType.Bluetooth || type === NetworkType.Dualband

/**
 * How a device is reached. Devices that the application itself controls use `Btle` or `Ant`, those of the embedded
 * device service all of these.
 */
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

/** Which program implements the protocols of the devices: the application itself or the native session program. */
export enum DeviceImplementation {
  InApp = 'InApp',
  Native = 'Native',
}
