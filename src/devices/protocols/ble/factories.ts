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

/** Factories of all behaviours. A device may match several; the first behaviour provides the values, so trainers come before sensors. */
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

/** After this many advertisements a device has advertised all its services. */
const enoughAdvertisements = 10

/** Creates the behaviours of a peripheral. Returns none while its advertisements don't suffice: call again with the next one. */
export function behaviorsFor(peripheral: BlePeripheral, loggers: Parameters<BehaviorFactory['create']>[1]): DeviceBehavior[] {
  const behaviors: DeviceBehavior[] = []
  for (const factory of factories) {
    if (factory.needsMoreInfo(peripheral) && peripheral.advertisingDataCount <= enoughAdvertisements) break
    const behavior = factory.create(peripheral, loggers)
    if (behavior) behaviors.push(behavior)
  }
  return behaviors
}
