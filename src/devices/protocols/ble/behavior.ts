import { computed, makeObservable, observableRef, reaction, runInAction, when } from 'mobx'
import { DisposerBag } from '../../../core/disposer-bag'
import { describeErrorMessage } from '../../../core/logging/errors'
import type { TaggedLogger, TaggedLoggerFactory } from '../../../core/logging/tagged-logger'
import type { SensorType } from '../../../enums/devices'
import type { BlePeripheral } from '../../contracts'
import type { BehaviorDevice, DeviceBehavior } from '../behavior'
import { toHexString } from '../bytes'
import type { BleCharacteristic } from '../gatt/characteristic'
import type { DecodedRecord } from '../gatt/layout'
import { GattCharacteristicDefinitions, GattServiceDefinitions } from '../gatt/tables'
import { type TrainerTimeLeads, trainerTimeLeadsForName } from '../trainer-leads'

/**
 * Decides whether a Bluetooth device is of one type, such as a power meter, and creates the `DeviceBehavior` that
 * implements its protocol.
 */
export interface BehaviorFactory {
  /** True while the device must advertise more data before its type can be decided. */
  needsMoreInfo(peripheral: BlePeripheral): boolean
  create(peripheral: BlePeripheral, loggers: Pick<TaggedLoggerFactory, 'makeTaggedLogger'>): DeviceBehavior | undefined
}

export const advertises = ({ supportedServices }: BlePeripheral, ...services: readonly ServiceKey[]): boolean =>
  services.every((service) => supportedServices.includes(GattServiceDefinitions[service].uuid))

/**
 * Returns a factory for one type of device. `isOne` decides by the data received so far whether a device is of this
 * type. `name` also marks the lines in the log.
 */
export const behaviorFactory = (
  name: string,
  Behavior: new (logger: TaggedLogger) => DeviceBehavior,
  isOne: (peripheral: BlePeripheral) => boolean,
): BehaviorFactory => ({
  needsMoreInfo: () => false,
  create: (peripheral, loggers) => (isOne(peripheral) ? new Behavior(loggers.makeTaggedLogger(name)) : undefined),
})

const batteryEveryMs = 300_000
/** Delay in milliseconds before maker, model and versions of a device are logged, as they arrive one by one. */
const identityAfterMs = 5000

export type ServiceKey = keyof typeof GattServiceDefinitions
export type CharacteristicKey = keyof typeof GattCharacteristicDefinitions

const recordIn = (characteristic: BleCharacteristic | undefined): DecodedRecord | undefined => {
  const value = characteristic?.value
  return value && typeof value === 'object' && !(value instanceof Uint8Array) ? value : undefined
}

/** Returns the decoded fields of a received value if it's from the given characteristic, else undefined. */
export const recordOf = (sent: BleCharacteristic, service: ServiceKey, characteristic: CharacteristicKey): DecodedRecord | undefined =>
  isCharacteristic(sent, service, characteristic) ? recordIn(sent) : undefined

export const isCharacteristic = ({ uuid, serviceUuid }: BleCharacteristic, service: ServiceKey, characteristic: CharacteristicKey) =>
  serviceUuid === GattServiceDefinitions[service].uuid && uuid === GattCharacteristicDefinitions[characteristic].uuid

const identity = ['firmwareRevision', 'hardwareRevision', 'manufacturerName', 'modelNumber', 'deviceName'] as const

/** Formats a device's maker, model and versions for the log. */
export const formatDeviceInformation = (told: { readonly [field in 'name' | (typeof identity)[number]]?: string }) =>
  `deviceInformation: name:${told.name ?? 'unknown'},  ${identity.map((field) => `${field}: ${told[field] ?? 'unknown'}`).join(', ')}`

/** Base class for the protocols of all Bluetooth devices. Provides maker, model and battery level, which most devices send. */
export abstract class DeviceInformationBehavior implements DeviceBehavior {
  device: BehaviorDevice | null = null
  protected readonly disposers = new DisposerBag()

  constructor(protected readonly logger: TaggedLogger) {
    makeObservable(this, { device: observableRef, batteryLevel: computed, sensorLocation: computed, trainerTimeLeads: computed })
  }

  abstract readonly sensorType: SensorType

  get name(): string {
    return this.logger.tag
  }

  /** Starts reading the device's values. Subclasses that override this method must call it. */
  init(device: BehaviorDevice) {
    runInAction(() => (this.device = device))
    let cancelLine = () => {}
    let cancelBattery = () => {}
    const readBattery = () => {
      cancelBattery = device.clock.after(batteryEveryMs, () => {
        readBattery()
        void this.#readBattery(device)
      })
    }
    this.disposers.add(
      reaction(
        () => this.identityLogLine,
        (line) => {
          cancelLine()
          cancelLine = device.clock.after(identityAfterMs, () => this.logger.log(line))
        },
        { fireImmediately: true },
      ),
      when(() => this.batteryLevel !== undefined, readBattery),
      () => cancelLine(),
      () => cancelBattery(),
    )
  }

  dispose() {
    this.disposers.dispose()
  }

  get trainerTimeLeads(): TrainerTimeLeads {
    return trainerTimeLeadsForName(this.device?.ble?.advertisingName)
  }

  get batteryLevel(): number | undefined {
    const level = this.record('BatteryService', 'BatteryLevel')?.batteryLevel?.level
    return level === undefined ? undefined : level / 100
  }

  /** Where the sensor is on the bike, as a number that the Bluetooth standard defines. */
  get sensorLocation(): number | undefined {
    return this.characteristic('CyclingPower', 'SensorLocation')?.raw?.[0]
  }

  get firmwareRevision() {
    return this.#information('FirmwareRevisionString')
  }

  get hardwareRevision() {
    return this.#information('HardwareRevisionString')
  }

  get systemId(): Uint8Array | undefined {
    return this.characteristic('DeviceInformation', 'SystemId')?.raw ?? undefined
  }

  get identityLogLine(): string {
    return formatDeviceInformation({
      name: this.device?.name,
      firmwareRevision: this.firmwareRevision,
      hardwareRevision: this.hardwareRevision,
      manufacturerName: this.#information('ManufacturerNameString'),
      modelNumber: this.#information('ModelNumberString'),
      deviceName: this.#information('DeviceName'),
    })
  }

  protected characteristic(service: ServiceKey, characteristic: CharacteristicKey): BleCharacteristic | undefined {
    const { uuid } = GattServiceDefinitions[service]
    return this.device?.ble?.services.get(uuid)?.characteristics.get(GattCharacteristicDefinitions[characteristic].uuid)
  }

  /** Returns the latest value of one of the device's characteristics, decoded to named fields. */
  protected record(service: ServiceKey, characteristic: CharacteristicKey): DecodedRecord | undefined {
    return recordIn(this.characteristic(service, characteristic))
  }

  /**
   * Sends a command to the device, and rejects when the device hasn't accepted it. Failures are also logged, as some
   * callers don't wait for the result.
   */
  protected async write(service: ServiceKey, characteristic: CharacteristicKey, bytes: readonly number[]) {
    const controlPoint = this.characteristic(service, characteristic)
    const { name } = GattCharacteristicDefinitions[characteristic]
    try {
      if (!controlPoint) throw new Error(`${this.device?.name} has no ${name}`)
      await controlPoint.write(Uint8Array.from(bytes))
    } catch (error) {
      this.logger.log(`${this.device?.name} has not taken "${toHexString(bytes)}" at ${name}: ${describeErrorMessage(error)}`)
      throw error
    }
  }

  #information(key: CharacteristicKey): string | undefined {
    const value = this.characteristic('DeviceInformation', key)?.value
    return typeof value === 'string' && value ? value : undefined
  }

  async #readBattery(device: BehaviorDevice) {
    if (!device.isConnected) return
    await this.characteristic('BatteryService', 'BatteryLevel')
      ?.read()
      .catch((error) => this.logger.log(`Refreshing the battery level of ${device.name} failed`, describeErrorMessage(error)))
  }
}
