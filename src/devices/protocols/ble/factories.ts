import type { BlePeripheral } from '../../contracts'
import type { DeviceBehavior } from '../behavior'
import type { BehaviorFactory } from './behavior'
import { powerBeamBehaviorFactory } from './cycleops'
import { cyclingPowerBehaviorFactory } from './cycling-power'
import { eliteBehaviorFactory } from './elite'
import { emotionBehaviorFactory } from './emotion'
import { fitnessMachineBehaviorFactory } from './fitness-machine'
import { heartRateBehaviorFactory } from './heart-rate'
import { wahooKickrBehaviorFactory } from './kickr'
import { inRideBehaviorFactory } from './kinetic-in-ride'
import { smartControlBehaviorFactory } from './kinetic-smart-control'
import { oneUpUsaBehaviorFactory } from './one-up-usa'
import { speedCadenceBehaviorFactory } from './speed-cadence'
import { tacxBehaviorFactory } from './tacx'
import { wattbikeBehaviorFactory } from './wattbike'

/** Many devices are of several kinds. The first one gives the values, so trainers come before sensors. */
const factories: readonly BehaviorFactory[] = [
  wahooKickrBehaviorFactory,
  fitnessMachineBehaviorFactory,
  tacxBehaviorFactory,
  eliteBehaviorFactory,
  powerBeamBehaviorFactory,
  emotionBehaviorFactory,
  wattbikeBehaviorFactory,
  oneUpUsaBehaviorFactory,
  cyclingPowerBehaviorFactory,
  heartRateBehaviorFactory,
  speedCadenceBehaviorFactory,
  inRideBehaviorFactory,
  smartControlBehaviorFactory,
]

/** By then a device has told all that it advertises. */
const enoughAdvertisements = 10

/** None as long as too little has been heard of the device: ask again with its next advertisement. */
export function behaviorsFor(peripheral: BlePeripheral, loggers: Parameters<BehaviorFactory['create']>[1]): DeviceBehavior[] {
  const behaviors: DeviceBehavior[] = []
  for (const factory of factories) {
    if (factory.needsMoreInfo(peripheral) && peripheral.advertisingDataCount <= enoughAdvertisements) break
    const behavior = factory.create(peripheral, loggers)
    if (behavior) behaviors.push(behavior)
  }
  return behaviors
}
