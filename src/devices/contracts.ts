import type { SensorType } from '../enums/devices'
import type { AntIdentity } from './protocols/ant/profiles/profile'
import type { UserConfiguration } from './protocols/behavior'
import type { BleCharacteristic } from './protocols/gatt/characteristic'
import type { ConnectionState } from './states'

// Interfaces of devices, the same for every transport. All properties that can change are MobX observables.

/** Finds and holds the devices of one transport. A call resolves when it's done; its errors reach only its caller. */
export interface Connector<Device> {
  /** Name of the transport in log lines. */
  readonly name: 'BLE' | 'ANT' | 'WFTNP' | 'Simulated'
  /** True while the transport can search. Observers start a search each time this turns true. */
  readonly isAvailable: boolean
  /** Called with each device that the connector has just dropped. */
  onRemovedDevice?: (device: Device) => void
  /** Starts the connector. Must be called only once. */
  start(): Promise<void>
  /** Disconnects and forgets all devices. `resume` searches again. */
  suspend(): Promise<void>
  resume(): Promise<void>
  startSearch(): Promise<void>
  stopSearch(): Promise<void>
  /** Drops all devices that aren't connected, which saves work during a ride. */
  removeDisconnectedLikeDevices(): Promise<void>
}

export interface BleConnector extends Connector<BlePeripheral> {
  readonly name: 'BLE'
  /** Calls the listener with each advertisement, from new and known peripherals. */
  addReceivedAdvertisingDataForDeviceListener(listener: (peripheral: BlePeripheral) => void): void
}

export interface AntConnector extends Connector<AntDevice> {
  readonly name: 'ANT'
  setDiscoveredANTDeviceListener(listener: (device: AntDevice) => void): void
  setDoLostDeviceDetection(isWanted: boolean): void
}

/** A Bluetooth LE device, reached over the air or the network. */
export interface BlePeripheral {
  /** Identifier of the peripheral. It never changes for the same transport, also not after a restart. */
  readonly deviceIdentifier: string
  /** Empty or null until the name has been received. */
  readonly advertisingName: string | null
  readonly advertisingDataCount: number
  /** Signal strength in dBm. */
  readonly rssi: number | null
  readonly connectionState: ConnectionState
  /** True when the device hasn't been heard for a while. */
  readonly isLost: boolean
  /** Full UUIDs of the advertised services, in the order in which they were first received. */
  readonly supportedServices: readonly string[]
  readonly services: ReadonlyMap<string, BleService>
  /** The latest notification. Its `count` distinguishes two notifications with equal values. */
  readonly characteristicNotification: CharacteristicNotification | null
  /** Starts connecting and resolves once the attempt has begun; `connectionState` shows its progress. Does nothing unless disconnected. */
  connectAndObserve(): Promise<void>
  disconnect(): Promise<void>
  /** Finds a characteristic by its UUID in all services. */
  getCharacteristic(uuid: string): BleCharacteristic | undefined
  /**
   * Resolves when the peripheral has accepted the bytes and rejects when it hasn't. The characteristic's properties
   * decide how they are sent.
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
  /** Name of the service, or empty if it's unknown. */
  readonly name: string
  readonly characteristics: ReadonlyMap<string, BleCharacteristic>
}

/** An ANT+ device. Properties that it hasn't sent yet are undefined. */
export interface AntDevice {
  readonly deviceNumber: number
  /** The transport's own id for the device. Undefined where the device number identifies it. */
  readonly endpointIdentifier?: string
  /** Default name, shown until the maker's or the rider's name is known. */
  readonly displayName: string
  readonly sensorType: SensorType
  /** True for trainers with the ANT+ fitness equipment profile. */
  readonly isFecDevice: boolean
  readonly isLost: boolean
  readonly connectionState: ConnectionState
  /** Signal strength in dBm. */
  readonly rssi?: number
  readonly identity: AntIdentity
  /** Longest time in milliseconds that the device may take to send its product information. */
  readonly productInfoTimeout: number
  /** Zero offset of a power meter, from its last calibration. */
  offset: number | undefined
  /** Sets the rider's weight and wheel size, which speed and resistance depend on. Later changes in the store apply at once. */
  setUserConfigurationStore(rider: UserConfiguration): void
  connect(): Promise<void>
  disconnect(): Promise<void>
}
