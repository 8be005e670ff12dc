import { defaultSpindownReadySpeed } from '../gatt/fitness-machine'
import { advertises, behaviorFactory } from './behavior'
import { WahooControlledTrainer } from './wahoo-controller'

export class OneUpUsaBLEBehavior extends WahooControlledTrainer {
  readonly supportsSpindownCalibration = true
  readonly spindownCalibrationReadySpeed = defaultSpindownReadySpeed
}

export const oneUpUsaBehaviorFactory = behaviorFactory(
  'OneUpUsaBLEBehavior',
  OneUpUsaBLEBehavior,
  (peripheral) => /1upusa/i.test(peripheral.advertisingName ?? '') && advertises(peripheral, 'CyclingPower'),
)
