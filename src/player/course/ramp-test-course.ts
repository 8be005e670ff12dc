import type { TaggedLogger } from '../../core/logging/tagged-logger'
import { FtpTestWorkouts } from '../../domain/ftp'
import { isWholeWorkoutInterval } from '../../domain/workouts/workout-text'
import { type ControlMessage, PlayerMessage } from '../commands'
import { type CourseAtTick, makeCourseAtTick } from './course-at-tick'
import { cutIntervalsAt, cutPointsAt } from './cut'
import { ExtendIntervalDecorator, type PlayerHooks } from './extendable-course'

const warmup = { percent: 46, seconds: 300 }
const step = { percent: 6, seconds: 60 }
/** A ramp test grows while it's ridden. Its chart shows this many seconds that are still to come. */
const lookAhead = 120
const cooldown = { fromPercent: 40, toPercent: 30, seconds: 300 }
/** End of a ramp test in seconds (100 hours) until the rider stops and the real end is known. */
const longest = 360_000

/** The workout of a ramp test. Its target power rises step by step until the rider stops; then a cooldown is added. */
export class DynamicRampTestCourse extends ExtendIntervalDecorator {
  #steps = 2

  /** Only FTP and texts are taken from the given workout: the rising target powers are computed. */
  constructor({ basedOnFtp, workoutTexts }: CourseAtTick, hooks: PlayerHooks, log: TaggedLogger) {
    const interval = (name: string, end: number) => ({ name, start: 0, end, isFake: false, isTest: false })
    const start = makeCourseAtTick({
      workoutId: FtpTestWorkouts.RampTest,
      sparsePoints: [0, warmup.seconds].map((seconds) => ({ seconds, ftpPercent: warmup.percent })),
      intervals: [interval('Workout', longest), interval('Warmup', warmup.seconds)],
      basedOnFtp,
      trainerModes: [],
      workoutTexts,
      isRampTest: true,
      intensity: 100,
    })
    super(withStep(withStep(start, 1), 2), hooks, log)
  }

  protected override onPlayerWillTick(tick: number) {
    if (this.course.rampTestCooldown || tick + lookAhead < this.course.lastTickToDisplay) return
    this.#steps++
    this.publish(withStep(this.course, this.#steps))
  }

  protected override onDecoratedControlMessageReceived(message: ControlMessage, latestTick: number) {
    super.onDecoratedControlMessageReceived(message, latestTick)
    if (message.type === PlayerMessage.CreateRampTestCooldown) this.#createCooldown(latestTick, message.cooldownFtp)
  }

  #createCooldown(start: number, cooldownFtp: number) {
    const { basedOnFtp, rampTestCooldown, sparsePoints, intervals, trainerModes } = this.course
    if (rampTestCooldown) return this.log.logWithIndexing("Can't create ramp test cooldown twice.")
    const end = start + cooldown.seconds
    const share = Math.max(1, cooldownFtp) / Math.max(1, basedOnFtp)
    const points = [
      { seconds: start, ftpPercent: cooldown.fromPercent * share },
      { seconds: end, ftpPercent: cooldown.toPercent * share },
    ]
    const interval = { name: 'Cooldown', start, end, isFake: false, isTest: false }
    const ridden = cutIntervalsAt(intervals, start).map((one) => (isWholeWorkoutInterval(one) ? { ...one, end } : one))
    this.publish(
      this.rebuiltFromCurrent({
        intervals: [...ridden, interval],
        sparsePoints: [...cutPointsAt(sparsePoints, start), ...points],
        trainerModes: trainerModes.filter(({ tick }) => tick < start),
        rampTestCooldown: { interval, sparsePoints: points },
      }),
    )
    this.hooks.publishInternalEvent({ type: 'RAMP_TEST_COOLDOWN_CREATED' })
  }
}

function withStep(course: CourseAtTick, number: number): CourseAtTick {
  const last = course.sparsePoints.at(-1)!
  const end = last.seconds + step.seconds
  const ftpPercent = last.ftpPercent + step.percent
  return makeCourseAtTick({
    ...course,
    sparsePoints: [...course.sparsePoints, { seconds: last.seconds, ftpPercent }, { seconds: end, ftpPercent }],
    intervals: [...course.intervals, { name: `Step ${number}`, start: last.seconds, end, isFake: false, isTest: false }],
  })
}
