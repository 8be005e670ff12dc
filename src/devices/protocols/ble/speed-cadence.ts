import { action, makeObservable, observableRef, reaction } from 'mobx'
import { speedKmhFromRpm } from '../../../domain/helpers/units'
import { SensorType } from '../../../enums/devices'
import type { BehaviorDevice } from '../behavior'
import type { BleCharacteristic } from '../gatt/characteristic'
import type { DecodedRecord } from '../gatt/layout'
import { advertises, behaviorFactory, DeviceInformationBehavior, recordOf } from './behavior'

/** Highest plausible speed in km/h. Higher values are counting errors of the sensor. */
const impossibleSpeed = 150

/** Computes cadence and speed from the counters that a speed and cadence sensor sends. Some trainers contain such a sensor, too. */
export class CscSpeedCadenceModel {
  /** Speed in km/h. */
  speed: number | null = null
  cadence: number | null = null
  /** Time of the sensor's last measurement in milliseconds since 1970. */
  timestamp: number | null = null
  /** Wheel circumference in millimetres. */
  wheelCircumference = 2096

  constructor() {
    makeObservable(this, {
      speed: observableRef,
      cadence: observableRef,
      timestamp: observableRef,
      wheelCircumference: observableRef,
      setWheelCircumference: action,
      update: action,
    })
  }

  /**
   * Uses the rider's wheel circumference for the speed, also after it changes. `turns` is how often a trainer's roller
   * turns for each turn of the wheel.
   */
  followWheel(device: BehaviorDevice, turns = 1): () => void {
    return reaction(
      () => device.userConfigurationStore.wheelCircumference / turns,
      (millimetres) => this.setWheelCircumference(millimetres),
      { fireImmediately: true },
    )
  }

  setWheelCircumference(millimetres: number) {
    this.wheelCircumference = millimetres
  }

  update({ timestamp, crankRpm, wheelRpm }: DecodedRecord) {
    this.timestamp = timestamp
    this.cadence = crankRpm === undefined ? null : Math.max(0, Math.trunc(crankRpm))
    const speed = wheelRpm === undefined ? null : speedKmhFromRpm(wheelRpm, this.wheelCircumference)
    if (speed === null || speed < impossibleSpeed) this.speed = speed
  }
}

export class SpeedCadenceBLEBehavior extends DeviceInformationBehavior {
  readonly sensorType = SensorType.SpeedCadence
  readonly supportsSpeed = true
  readonly supportsCadence = true
  readonly requiresWheelCircumference = true
  readonly #model = new CscSpeedCadenceModel()

  get speed() {
    return this.#model.speed
  }

  get cadence() {
    return this.#model.cadence
  }

  override init(device: BehaviorDevice) {
    super.init(device)
    this.disposers.add(this.#model.followWheel(device))
  }

  onBLECharacteristicNotify(_: string, characteristic: BleCharacteristic) {
    const measurement = recordOf(characteristic, 'CyclingSpeedAndCadence', 'CscMeasurement')
    if (measurement) this.#model.update(measurement)
  }
}

export const speedCadenceBehaviorFactory = behaviorFactory('SpeedCadenceBLEBehavior', SpeedCadenceBLEBehavior, (peripheral) =>
  advertises(peripheral, 'CyclingSpeedAndCadence'),
)
