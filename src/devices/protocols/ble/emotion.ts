import { advertises, behaviorFactory } from './behavior'
import { WahooControlledTrainer } from './wahoo-controller'

/**
 * Free rollers for the bike with a resistance unit, which can't measure cadence. They receive each target exactly when
 * its interval of the workout begins.
 */
export class EmotionBLEBehavior extends WahooControlledTrainer {
  override readonly supportsCadence = false
  override readonly requiresWheelCircumference = false
  override readonly trainerTimeOffset = undefined

  override get trainerUpTimeOffset() {
    return undefined
  }

  override get trainerDownTimeOffset() {
    return undefined
  }
}

export const emotionBehaviorFactory = behaviorFactory(
  'EmotionBLEBehavior',
  EmotionBLEBehavior,
  (peripheral) => /e-motion/i.test(peripheral.advertisingName ?? '') && advertises(peripheral, 'CyclingPower'),
)
