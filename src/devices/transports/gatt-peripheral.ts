import { action, makeObservable, observable, observableRef } from 'mobx'
import type { BlePeripheral, BleService, CharacteristicNotification } from '../contracts'
import type { BleCharacteristic } from '../protocols/gatt/characteristic'
import { serviceNameForUuid } from '../protocols/gatt/tables'
import { ConnectionState } from '../states'

/** Base class for Bluetooth devices on all transports. Holds their services and characteristics. */
export abstract class GattPeripheral implements BlePeripheral {
  advertisingName: string | null = ''
  advertisingDataCount = 0
  rssi: number | null = null
  connectionState = ConnectionState.Disconnected
  characteristicNotification: CharacteristicNotification | null = null
  readonly supportedServices = observable.array<string>()
  readonly services = observable.map<string, GattService>(undefined, { deep: false })

  constructor(readonly deviceIdentifier: string) {
    makeObservable(this, {
      advertisingName: observable,
      advertisingDataCount: observable,
      rssi: observable,
      connectionState: observable,
      characteristicNotification: observableRef,
      setConnectionState: action,
      onReceivedAdvertisingData: action,
      onValue: action,
    })
  }

  abstract get isLost(): boolean
  abstract connectAndObserve(): Promise<void>
  abstract disconnect(): Promise<void>

  setConnectionState(state: ConnectionState) {
    this.connectionState = state
  }

  /** Updates name and services with what the device advertises. It may omit the name or some services, so known ones stay. */
  onReceivedAdvertisingData(name: string | null | undefined, serviceUuids: readonly string[]) {
    this.advertisingName = name || this.advertisingName
    this.supportedServices.push(...new Set(serviceUuids.filter((uuid) => !this.supportedServices.includes(uuid))))
    this.advertisingDataCount++
  }

  /** Stores a value received from the device. Returns false if the device has no such characteristic. */
  onValue(characteristicUuid: string, bytes: Uint8Array, isNotification: boolean): boolean {
    const characteristic = this.getCharacteristic(characteristicUuid)
    if (!characteristic) return false
    characteristic.onNewValue(bytes)
    if (isNotification) this.characteristicNotification = { count: (this.characteristicNotification?.count ?? 0) + 1, characteristic }
    return true
  }

  getCharacteristic(uuid: string): BleCharacteristic | undefined {
    for (const { characteristics } of this.services.values()) {
      const characteristic = characteristics.get(uuid)
      if (characteristic) return characteristic
    }
    return undefined
  }

  async writeCharacteristicWithResponse(_serviceUuid: string, characteristicUuid: string, bytes: Uint8Array) {
    const characteristic = this.getCharacteristic(characteristicUuid)
    if (!characteristic)
      throw new Error(`${this.advertisingName || this.deviceIdentifier} has no characteristic ${characteristicUuid} to write to`)
    await characteristic.write(bytes)
  }

  writeCharacteristicWithoutResponse(serviceUuid: string, characteristicUuid: string, bytes: Uint8Array) {
    return this.writeCharacteristicWithResponse(serviceUuid, characteristicUuid, bytes)
  }
}

export class GattService<Characteristic extends BleCharacteristic = BleCharacteristic> implements BleService {
  readonly name: string
  readonly characteristics = observable.map<string, Characteristic>(undefined, { deep: false })

  constructor(readonly uuid: string) {
    this.name = serviceNameForUuid(uuid) ?? ''
  }

  /** Adds a characteristic of the device. If it's already known, the existing object stays, with its value. */
  onCharacteristicDiscovered(characteristic: Characteristic) {
    if (!this.characteristics.has(characteristic.uuid)) this.characteristics.set(characteristic.uuid, characteristic)
  }
}
