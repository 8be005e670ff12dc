import type { SensorType } from '../enums/devices'
import type { AntIdentity } from './protocols/ant/profiles/profile'
import type { UserConfiguration } from './protocols/behavior'
import type { BleCharacteristic } from './protocols/gatt/characteristic'
import type { ConnectionState } from './states'

// How devices look to those who use them, whatever road leads there. All that can change can be followed.

/** One road to devices. Calls complete when they are done; one that fails says so to its caller only. */
export interface Connector<Device> {
  /** For log lines. */
  readonly name: 'BLE' | 'ANT' | 'WFTNP' | 'Simulated'
  /** It can search now. Whoever wants devices starts a search each time this turns true. */
  readonly isAvailable: boolean
  /** Hears of each device that the connector has just dropped. */
  onRemovedDevice?: (device: Device) => void
  /** To be called once. */
  start(): Promise<void>
  /** Ends the links and forgets the devices, until `resume` searches again. */
  suspend(): Promise<void>
  resume(): Promise<void>
  startSearch(): Promise<void>
  stopSearch(): Promise<void>
  /** Saves work during a ride: only devices with a link stay. */
  removeDisconnectedLikeDevices(): Promise<void>
}

export interface BleConnector extends Connector<BlePeripheral> {
  readonly name: 'BLE'
  /** Hears the peripheral with each advertisement, new and known ones alike. */
  addReceivedAdvertisingDataForDeviceListener(listener: (peripheral: BlePeripheral) => void): void
}

export interface AntConnector extends Connector<AntDevice> {
  readonly name: 'ANT'
  setDiscoveredANTDeviceListener(listener: (device: AntDevice) => void): void
  setDoLostDeviceDetection(isWanted: boolean): void
}

/** A device that speaks Bluetooth LE, over the air or the network. */
export interface BlePeripheral {
  /** Stays the same as long as the road does, also across restarts. */
  readonly deviceIdentifier: string
  /** Empty or null until it's heard. */
  readonly advertisingName: string | null
  readonly advertisingDataCount: number
  /** In dBm. */
  readonly rssi: number | null
  readonly connectionState: ConnectionState
  /** It hasn't been heard for a while. */
  readonly isLost: boolean
  /** Of advertisements: full UUIDs, in the order in which they were first heard. */
  readonly supportedServices: readonly string[]
  readonly services: ReadonlyMap<string, BleService>
  /** The latest value that came by itself. The count tells two equal ones apart. */
  readonly characteristicNotification: CharacteristicNotification | null
  /** Completes once the attempt has begun; `connectionState` tells how it goes. Does nothing unless disconnected. */
  connectAndObserve(): Promise<void>
  disconnect(): Promise<void>
  /** In any service. */
  getCharacteristic(uuid: string): BleCharacteristic | undefined
  /** Completes when the peripheral has taken the bytes and fails when it hasn't. What it can do decides how they are sent. */
  writeCharacteristicWithResponse(serviceUuid: string, characteristicUuid: string, bytes: Uint8Array): Promise<void>
  writeCharacteristicWithoutResponse(serviceUuid: string, characteristicUuid: string, bytes: Uint8Array): Promise<void>
}

export interface CharacteristicNotification {
  readonly count: number
  readonly characteristic: BleCharacteristic
}

export interface BleService {
  readonly uuid: string
  /** Empty for a service that nobody knows. */
  readonly name: string
  readonly characteristics: ReadonlyMap<string, BleCharacteristic>
}

/** A sender of ANT+ data. What it hasn't told is undefined. */
export interface AntDevice {
  readonly deviceNumber: number
  /** Where the road has a name of its own for the device. Else its number tells which it is. */
  readonly endpointIdentifier?: string
  /** Until somebody gives it a better one. */
  readonly displayName: string
  readonly sensorType: SensorType
  /** A trainer that speaks the language of fitness equipment. */
  readonly isFecDevice: boolean
  readonly isLost: boolean
  readonly connectionState: ConnectionState
  /** In dBm. */
  readonly rssi?: number
  readonly identity: AntIdentity
  /** How long it may take to tell that, in milliseconds. */
  readonly productInfoTimeout: number
  /** Of a power meter, from its last calibration. */
  offset: number | undefined
  /** What its values and its resistance depend on. Each change counts at once. */
  setUserConfigurationStore(rider: UserConfiguration): void
  connect(): Promise<void>
  disconnect(): Promise<void>
}
