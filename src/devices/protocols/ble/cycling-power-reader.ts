import { action, makeObservable, observableRef } from 'mobx'
import { speedKmhFromRpm } from '../../../domain/helpers/units'
import type { BleCharacteristic } from '../gatt/characteristic'
import type { DecodedRecord } from '../gatt/layout'
import { GattCharacteristicDefinitions } from '../gatt/tables'
import { DeviceInformationBehavior } from './behavior'

/** The base of power meters and trainers that measure in the standard way, in whatever language they take commands. */
export abstract class CyclingPowerReader extends DeviceInformationBehavior {
  cyclingPowerMeasurement: DecodedRecord | null = null
  readonly supportsPower: boolean = true

  constructor(...base: ConstructorParameters<typeof DeviceInformationBehavior>) {
    super(...base)
    makeObservable(this, { cyclingPowerMeasurement: observableRef, setCyclingPowerMeasurement: action })
  }

  get power(): number | null {
    return this.cyclingPowerMeasurement?.instantaneousPower ?? null
  }

  get crankRpm(): number | undefined {
    return this.cyclingPowerMeasurement?.crankRpm
  }

  get wheelRpm(): number | undefined {
    return this.cyclingPowerMeasurement?.wheelRpm
  }

  get cadence(): number | null {
    return this.crankRpm ?? null
  }

  get speed(): number | null {
    const { device, wheelRpm } = this
    return device && wheelRpm !== undefined ? speedKmhFromRpm(wheelRpm, device.userConfigurationStore.wheelCircumference) : null
  }

  onBLECharacteristicNotify(_serviceUuid: string, { uuid, value }: BleCharacteristic) {
    if (uuid === GattCharacteristicDefinitions.CyclingPowerMeasurement.uuid && value)
      this.setCyclingPowerMeasurement(value as DecodedRecord)
  }

  /** One that breaks off before the power leaves the last power standing. */
  setCyclingPowerMeasurement(value: DecodedRecord) {
    const instantaneousPower = value.instantaneousPower ?? this.cyclingPowerMeasurement?.instantaneousPower
    this.cyclingPowerMeasurement = { ...value, instantaneousPower }
  }
}
