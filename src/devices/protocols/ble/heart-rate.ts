import { action, computed, makeObservable, observableRef } from 'mobx'
import { SensorType } from '../../../enums/devices'
import type { RrStream } from '../behavior'
import type { BleCharacteristic } from '../gatt/characteristic'
import type { DecodedRecord } from '../gatt/layout'
import { advertises, type BehaviorFactory, behaviorFactory, DeviceInformationBehavior, recordOf } from './behavior'
import { CscSpeedCadenceModel } from './speed-cadence'

const keptIntervals = 32
let latestEpoch = 0

export class RrIntervalAccumulator {
  stream: RrStream | null = null

  constructor() {
    makeObservable(this, { stream: observableRef, add: action })
  }

  add(intervals: readonly number[]) {
    if (intervals.length === 0) return
    // Make the number that identifies this series of heartbeats unique, as two heart rate straps can start in the same millisecond.
    const { total, recent, epoch } = this.stream ?? { total: 0, recent: [], epoch: (latestEpoch = Math.max(Date.now(), latestEpoch + 1)) }
    this.stream = { total: total + intervals.length, recent: [...recent, ...intervals].slice(-keptIntervals), epoch }
  }
}

export class HeartRateBLEBehavior extends DeviceInformationBehavior {
  readonly sensorType = SensorType.HeartRate
  readonly supportsHeartRate = true
  heartRateMeasurement: DecodedRecord | null = null
  readonly #intervals = new RrIntervalAccumulator()

  constructor(...parameters: ConstructorParameters<typeof DeviceInformationBehavior>) {
    super(...parameters)
    makeObservable(this, { heartRateMeasurement: observableRef, heartRate: computed, onBLECharacteristicNotify: action })
  }

  get heartRate(): number | null {
    return this.heartRateMeasurement?.value ?? null
  }

  get rrStream() {
    return this.#intervals.stream
  }

  onBLECharacteristicNotify(_: string, characteristic: BleCharacteristic) {
    const measurement = recordOf(characteristic, 'HeartRate', 'HeartRateMeasurement')
    if (!measurement) return
    // If a message was cut off before the heart rate, the last heart rate stays.
    if (measurement.value !== undefined) this.heartRateMeasurement = measurement
    this.#intervals.add(measurement.rrIntervals ?? [])
  }
}

/** A heart rate strap that also measures the cadence. */
export class HeartRateCscBLEBehavior extends HeartRateBLEBehavior {
  readonly supportsCadence = true
  readonly #model = new CscSpeedCadenceModel()

  get cadence() {
    return this.#model.cadence
  }

  override onBLECharacteristicNotify(serviceUuid: string, characteristic: BleCharacteristic) {
    super.onBLECharacteristicNotify(serviceUuid, characteristic)
    const measurement = recordOf(characteristic, 'CyclingSpeedAndCadence', 'CscMeasurement')
    if (measurement) this.#model.update(measurement)
  }
}

const isStrap = (peripheral: Parameters<typeof advertises>[0]) => advertises(peripheral, 'HeartRate')
const withCadence = behaviorFactory('HeartRateCscBLEBehavior', HeartRateCscBLEBehavior, isStrap)
const withoutCadence = behaviorFactory('HeartRateBLEBehavior', HeartRateBLEBehavior, isStrap)

export const heartRateBehaviorFactory: BehaviorFactory = {
  needsMoreInfo: () => false,
  create: (peripheral, loggers) =>
    (advertises(peripheral, 'CyclingSpeedAndCadence') ? withCadence : withoutCadence).create(peripheral, loggers),
}
