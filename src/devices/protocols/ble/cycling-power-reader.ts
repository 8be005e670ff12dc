import { action, makeObservable, observableRef } from 'mobx'
import { speedKmhFromRpm } from '../../../domain/helpers/units'
import type { BleCharacteristic } from '../gatt/characteristic'
import type { DecodedRecord } from '../gatt/layout'
import { recordOf } from './behavior'
import { CalibratedBehavior } from './calibrated-behavior'

/**
 * Base class for power meters and trainers that send measurements with the standard Bluetooth service for cycling
 * power. Subclasses add the commands.
 */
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

  /** Stores a received measurement. If the message was cut off before the power field, the last power stays. */
  setCyclingPowerMeasurement(value: DecodedRecord) {
    const instantaneousPower = value.instantaneousPower ?? this.cyclingPowerMeasurement?.instantaneousPower
    this.cyclingPowerMeasurement = { ...value, instantaneousPower }
  }
}
