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

/** How far a device has come from the rider's wish to its link. The numbers it shares with `ConnectionState` mean the same. */
export enum DeviceConnectionStatus {
  Connecting = 0,
  Connected = 1,
  /** The rider wants it connected, and it can't be heard. It connects when it's found again. */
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

/** The radios that reach a device, as people see them. */
export enum NetworkType {
  Other = 0,
  Bluetooth = 1,
  Ant = 2,
  Dualband = 3,
}

export const isAntNetwork = (type: NetworkType): boolean => type === NetworkType.Ant || type === NetworkType.Dualband

export const isBluetoothNetwork = (type: NetworkType): boolean => type === NetworkType.Bluetooth || type === NetworkType.Dualband

/** What carries a device. Ours come by `Btle` or `Ant`; the embedded device service knows them all. */
export enum DeviceTransport {
  Bluegiga = 0,
  Ant = 1,
  Suunto = 2,
  Any = 3,
  Unsupported = 4,
  Btle = 5,
  CompuTrainer = 6,
}

/** How a calibration goes, as the embedded device service tells it. */
export enum CommandResult {
  Success = 0,
  Failure = 1,
  InProcess = 2,
}

/** Whose code understands the devices: ours or that of the native session program. */
export enum DeviceImplementation {
  InApp = 'InApp',
  Native = 'Native',
}
