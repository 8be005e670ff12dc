import type { SensorType } from '../enums/devices'
import type { AntIdentity } from './protocols/ant/profiles/profile'
import type { UserConfiguration } from './protocols/behavior'
import type { BleCharacteristic } from './protocols/gatt/characteristic'
import type { ConnectionState } from './states'

// The interfaces through which the application uses devices, the same for every transport, such as Bluetooth or ANT+. All properties that
// can change are MobX observables.

/**
 * Finds and holds the devices of one transport, such as Bluetooth. Each method resolves when its work is done, and only
 * its caller learns of errors.
 */
export interface Connector<Device> {
  /** Name of the transport in log lines. */
  readonly name: 'BLE' | 'ANT' | 'WFTNP' | 'Simulated'
  /** True while the transport can search for devices. Other code starts a search each time this turns true. */
  readonly isAvailable: boolean
  /** Called with each device that the connector has just removed from its list. */
  onRemovedDevice?: (device: Device) => void
  /** Starts using the transport, such as Bluetooth. Must be called only once. */
  start(): Promise<void>
  /** Disconnects and forgets all devices, until `resume` searches for them again. */
  suspend(): Promise<void>
  resume(): Promise<void>
  startSearch(): Promise<void>
  stopSearch(): Promise<void>
  /** Removes all devices that aren't connected from the list, which saves work during a ride. */
  removeDisconnectedLikeDevices(): Promise<void>
}

export interface BleConnector extends Connector<BlePeripheral> {
  readonly name: 'BLE'
  /** Calls the listener each time that a Bluetooth device advertises itself, also if the device is already known. */
  addReceivedAdvertisingDataForDeviceListener(listener: (peripheral: BlePeripheral) => void): void
}

export interface AntConnector extends Connector<AntDevice> {
  readonly name: 'ANT'
  setDiscoveredANTDeviceListener(listener: (device: AntDevice) => void): void
  setDoLostDeviceDetection(isWanted: boolean): void
}

/** A Bluetooth device, reached over the air or the local network. */
export interface BlePeripheral {
  /**
   * Identifier of the Bluetooth device. It stays the same after a restart, but other transports may use another one for
   * the same device.
   */
  readonly deviceIdentifier: string
  /** The name that the device advertises. Empty or null until it has been received. */
  readonly advertisingName: string | null
  readonly advertisingDataCount: number
  /** Signal strength in dBm. */
  readonly rssi: number | null
  readonly connectionState: ConnectionState
  /** True when nothing has been received from the device for a while. */
  readonly isLost: boolean
  /** Full UUIDs of the services that the device advertises, in the order in which they were first received. */
  readonly supportedServices: readonly string[]
  readonly services: ReadonlyMap<string, BleService>
  /** The latest value that the device has sent by itself. Its `count` distinguishes two notifications with equal values. */
  readonly characteristicNotification: CharacteristicNotification | null
  /**
   * Starts connecting to the device and resolves once the attempt has begun; `connectionState` shows its progress. Does
   * nothing unless disconnected.
   */
  connectAndObserve(): Promise<void>
  disconnect(): Promise<void>
  /** Finds a Bluetooth characteristic of the device by its UUID, in all services. */
  getCharacteristic(uuid: string): BleCharacteristic | undefined
  /**
   * Writes bytes to a characteristic. Resolves when the device has accepted them and rejects when it hasn't. The
   * characteristic's properties decide how they are sent.
   */
  writeCharacteristicWithResponse(serviceUuid: string, characteristicUuid: string, bytes: Uint8Array): Promise<void>
  writeCharacteristicWithoutResponse(serviceUuid: string, characteristicUuid: string, bytes: Uint8Array): Promise<void>
}

export interface CharacteristicNotification {
  readonly count: number
  readonly characteristic: BleCharacteristic
}

export interface BleService {
  readonly uuid: string
  /** Name of the Bluetooth service, or empty if it's unknown. */
  readonly name: string
  readonly characteristics: ReadonlyMap<string, BleCharacteristic>
}

/** An ANT+ device. Properties are undefined until the device has sent them. */
export interface AntDevice {
  readonly deviceNumber: number
  /** The id by which the transport knows the device. Undefined where the device number identifies it. */
  readonly endpointIdentifier?: string
  /** Default name of the device, shown until its maker and model are known or the rider has renamed it. */
  readonly displayName: string
  readonly sensorType: SensorType
  /** True for trainers that use the ANT+ protocol for fitness equipment. */
  readonly isFecDevice: boolean
  readonly isLost: boolean
  readonly connectionState: ConnectionState
  /** Signal strength in dBm. */
  readonly rssi?: number
  readonly identity: AntIdentity
  /** Longest time in milliseconds that the device may take to send its maker and model. */
  readonly productInfoTimeout: number
  /** Zero offset of a power meter: what it measured without load at its last calibration. */
  offset: number | undefined
  /**
   * Sets the object with the rider's weight and wheel size, which the device needs for speed and resistance. Later
   * changes of that object apply at once.
   */
  setUserConfigurationStore(rider: UserConfiguration): void
  connect(): Promise<void>
  disconnect(): Promise<void>
}
