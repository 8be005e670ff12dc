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

/** Decides by its advertisement whether a peripheral is of its kind. */
export interface BehaviorFactory {
  /** Not enough has been heard yet. */
  needsMoreInfo(peripheral: BlePeripheral): boolean
  create(peripheral: BlePeripheral, loggers: Pick<TaggedLoggerFactory, 'makeTaggedLogger'>): DeviceBehavior | undefined
}

export const advertises = ({ supportedServices }: BlePeripheral, ...services: readonly ServiceKey[]): boolean =>
  services.every((service) => supportedServices.includes(GattServiceDefinitions[service].uuid))

/** For behaviours that go by what has been heard so far. The logger's tag is the behaviour's name. */
export const behaviorFactory = (
  name: string,
  Behavior: new (logger: TaggedLogger) => DeviceBehavior,
  isOne: (peripheral: BlePeripheral) => boolean,
): BehaviorFactory => ({
  needsMoreInfo: () => false,
  create: (peripheral, loggers) => (isOne(peripheral) ? new Behavior(loggers.makeTaggedLogger(name)) : undefined),
})

const batteryEveryMs = 300_000
/** The strings come one by one. */
const identityAfterMs = 5000

export type ServiceKey = keyof typeof GattServiceDefinitions
export type CharacteristicKey = keyof typeof GattCharacteristicDefinitions

const recordIn = (characteristic: BleCharacteristic | undefined): DecodedRecord | undefined => {
  const value = characteristic?.value
  return value && typeof value === 'object' && !(value instanceof Uint8Array) ? value : undefined
}

/** Of what a device has just sent: its fields, if it's this characteristic. */
export const recordOf = (sent: BleCharacteristic, service: ServiceKey, characteristic: CharacteristicKey): DecodedRecord | undefined =>
  isCharacteristic(sent, service, characteristic) ? recordIn(sent) : undefined

export const isCharacteristic = ({ uuid, serviceUuid }: BleCharacteristic, service: ServiceKey, characteristic: CharacteristicKey) =>
  serviceUuid === GattServiceDefinitions[service].uuid && uuid === GattCharacteristicDefinitions[characteristic].uuid

const identity = ['firmwareRevision', 'hardwareRevision', 'manufacturerName', 'modelNumber', 'deviceName'] as const

/** For the log. */
export const formatDeviceInformation = (told: { readonly [field in 'name' | (typeof identity)[number]]?: string }) =>
  `deviceInformation: name:${told.name ?? 'unknown'},  ${identity.map((field) => `${field}: ${told[field] ?? 'unknown'}`).join(', ')}`

/** The base of all behaviours over Bluetooth: what most peripherals tell of themselves, whatever they measure. */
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

  /** To be called by who extends it, too. */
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

  /** A number of the Bluetooth standard. */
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

  /** The latest value of a characteristic whose fields are known. */
  protected record(service: ServiceKey, characteristic: CharacteristicKey): DecodedRecord | undefined {
    return recordIn(this.characteristic(service, characteristic))
  }

  /** Writes to a control point, and fails when the device hasn't taken it. The log tells, too: for some commands nobody waits. */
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
