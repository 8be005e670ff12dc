import { observable, runInAction } from 'mobx'
import { TestClock } from '../../../core/clock'
import { ConnectionState } from '../../states'
import { GattPeripheral, GattService } from '../../transports/gatt-peripheral'
import type { BehaviorDevice, DeviceBehavior } from '../behavior'
import { toHexString } from '../bytes'
import { BleCharacteristic } from '../gatt/characteristic'
import { GattCharacteristicDefinitions, GattServiceDefinitions } from '../gatt/tables'
import type { CharacteristicKey, ServiceKey } from './behavior'

const bytesOf = (text: string) => Uint8Array.from(text.split(' '), (digits) => Number.parseInt(digits, 16))

/** A Bluetooth device for tests of protocols. Tests let it send values, and read what the application has written to it. */
export class TestDevice implements BehaviorDevice {
  readonly ant = null
  readonly isLost = false
  readonly ble: TestPeripheral
  readonly clock = new TestClock(1_000_000)
  readonly userConfigurationStore = observable({ wheelCircumference: 2096, userWeight: 75 })
  /** The bytes that the application has written to the device, as text such as "42 fa 00". */
  readonly written: string[] = []
  /** When set, the device refuses everything that the application writes with this error. */
  writeError?: Error

  constructor(
    readonly name: string,
    services: Partial<Record<ServiceKey, readonly CharacteristicKey[]>>,
  ) {
    this.ble = new TestPeripheral(name)
    this.ble.onReceivedAdvertisingData(
      name,
      Object.keys(services).map((key) => GattServiceDefinitions[key as ServiceKey].uuid),
    )
    for (const [key, characteristics] of Object.entries(services)) this.discover(key as ServiceKey, characteristics)
    this.ble.setConnectionState(ConnectionState.Connected)
  }

  get isConnected() {
    return this.ble.connectionState === ConnectionState.Connected
  }

  discover(key: ServiceKey, characteristics: readonly CharacteristicKey[]) {
    const service = new GattService(GattServiceDefinitions[key].uuid)
    for (const characteristic of characteristics) {
      const { uuid } = GattCharacteristicDefinitions[characteristic]
      service.onCharacteristicDiscovered(new TestCharacteristic(uuid, service.uuid, this))
    }
    runInAction(() => this.ble.services.set(service.uuid, service))
  }

  /** Lets the device send a value, given as text such as "01 42 01 00". */
  send(behavior: DeviceBehavior, key: CharacteristicKey, bytes: string) {
    const characteristic = this.ble.getCharacteristic(GattCharacteristicDefinitions[key].uuid)!
    characteristic.onNewValue(bytesOf(bytes))
    behavior.onBLECharacteristicNotify?.(characteristic.serviceUuid, characteristic)
  }

  /** Returns what the application has written to the device since the last call. */
  takeWritten() {
    return this.written.splice(0)
  }
}

class TestPeripheral extends GattPeripheral {
  readonly isLost = false
  async connectAndObserve() {}
  async disconnect() {}
}

class TestCharacteristic extends BleCharacteristic {
  constructor(
    uuid: string,
    serviceUuid: string,
    private readonly device: TestDevice,
  ) {
    super({ uuid, serviceUuid, properties: ['read', 'write', 'notify'] }, device.clock)
  }

  async read() {}

  async write(bytes: Uint8Array) {
    if (this.device.writeError) throw this.device.writeError
    this.device.written.push(toHexString(bytes))
  }
}
