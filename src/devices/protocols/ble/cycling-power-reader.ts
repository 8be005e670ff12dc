import { action, makeObservable, observableRef } from 'mobx'
import { speedKmhFromRpm } from '../../../domain/helpers/units'
import type { BleCharacteristic } from '../gatt/characteristic'
import type { DecodedRecord } from '../gatt/layout'
import { recordOf } from './behavior'
import { CalibratedBehavior } from './calibrated-behavior'

/** Base of power meters and trainers that measure with the standard cycling power service. Subclasses add the protocol for commands. */
export abstract class CyclingPowerReader extends CalibratedBehavior {
  cyclingPowerMeasurement: DecodedRecord | null = null
  readonly supportsPower = true
  readonly supportsCadence: boolean = true

  constructor(...base: ConstructorParameters<typeof CalibratedBehavior>) {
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
    return this.supportsCadence ? (this.crankRpm ?? null) : null
  }

  get speed(): number | null {
    const { device, wheelRpm } = this
    return device && wheelRpm !== undefined ? speedKmhFromRpm(wheelRpm, device.userConfigurationStore.wheelCircumference) : null
  }

  onBLECharacteristicNotify(_serviceUuid: string, characteristic: BleCharacteristic) {
    const measurement = recordOf(characteristic, 'CyclingPower', 'CyclingPowerMeasurement')
    if (measurement) this.setCyclingPowerMeasurement(measurement)
  }

  /** Stores a measurement. If it was cut off before the power field, the last power stays. */
  setCyclingPowerMeasurement(value: DecodedRecord) {
    const instantaneousPower = value.instantaneousPower ?? this.cyclingPowerMeasurement?.instantaneousPower
    this.cyclingPowerMeasurement = { ...value, instantaneousPower }
  }
}
