import type { TaggedLogger, TaggedLoggerFactory } from '../../core/logging/tagged-logger'
import { roundToDigits } from '../../domain/helpers/numbers'
import { type IntensityChangeRequested, PlayerMessage } from '../commands'
import type { CourseAtTick } from './course-at-tick'
import { type DynamicCourse, ExtendIntervalDecorator, type PlayerHooks } from './extendable-course'
import { DynamicRampTestCourse } from './ramp-test-course'

/** Creates the workout of a ride in a form that the rider can change while riding, for example by making the cooldown longer. */
export class DynamicCourseFactory {
  constructor(private readonly loggers: Pick<TaggedLoggerFactory, 'makeTaggedLogger'>) {}

  makeDynamicCourse(initial: CourseAtTick, hooks: PlayerHooks): DynamicCourse {
    return initial.isRampTest
      ? new DynamicRampTestCourse(initial, hooks, this.loggers.makeTaggedLogger('DynamicRampTestCourse'))
      : new DynamicRegularCourse(initial, hooks, this.loggers.makeTaggedLogger('DynamicRegularCourse'))
  }
}

class DynamicRegularCourse extends ExtendIntervalDecorator {
  constructor(initial: CourseAtTick, hooks: PlayerHooks, log: TaggedLogger) {
    super(initial, hooks, log)
    // Listen from the beginning, since the rider can change the workout's intensity even before the ride starts.
    const remove = hooks.subscribeToControlMessages((message) => {
      if (message.type === PlayerMessage.IntensityChangeRequested) this.#changeIntensity(message)
      if (message.type === PlayerMessage.CreateRampTestCooldown) {
        log.logWithIndexing("Can't create ramp test cooldown for workout that's not a ramp test.")
      }
    })
    hooks.subscribeToDispose(remove)
  }

  #changeIntensity({ value, percentChange }: IntensityChangeRequested) {
    const change = value / (value - percentChange)
    const sparsePoints = this.course.sparsePoints.map((point) => ({ ...point, ftpPercent: roundToDigits(point.ftpPercent * change, 10) }))
    this.publish(this.rebuiltFromCurrent({ sparsePoints, intensity: value }))
  }
}
