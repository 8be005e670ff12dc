import { SensorType } from '../../../enums/devices'
import type { BehaviorDevice } from '../behavior'
import type { BleCharacteristic } from '../gatt/characteristic'
import { advertises, behaviorFactory, recordOf } from './behavior'
import { CyclingPowerReader } from './cycling-power-reader'
import { CscSpeedCadenceModel } from './speed-cadence'

/** An indoor bike that sends its power in one Bluetooth service, and its speed and cadence in another. */
export class WattbikeBLEBehavior extends CyclingPowerReader {
  readonly sensorType = SensorType.Power
  readonly supportsSpeed = true
  readonly requiresWheelCircumference = true
  /** How often the part whose turns are counted, such as a trainer's roller, turns for each turn of the wheel. */
  protected readonly turns: number = 1
  readonly #model = new CscSpeedCadenceModel()

  override init(device: BehaviorDevice) {
    super.init(device)
    this.disposers.add(this.#model.followWheel(device, this.turns))
  }

  override get cadence() {
    return this.#model.cadence
  }

  override get speed() {
    return this.#model.speed
  }

  override onBLECharacteristicNotify(serviceUuid: string, characteristic: BleCharacteristic) {
    super.onBLECharacteristicNotify(serviceUuid, characteristic)
    const counts = recordOf(characteristic, 'CyclingSpeedAndCadence', 'CscMeasurement')
    if (counts) this.#model.update(counts)
  }
}

export const wattbikeBehaviorFactory = behaviorFactory(
  'WattbikeBLEBehavior',
  WattbikeBLEBehavior,
  (peripheral) => /wattbikepm/i.test(peripheral.advertisingName ?? '') && advertises(peripheral, 'CyclingPower'),
)
