import { DisposerBag } from '../../core/disposer-bag'
import { describeError } from '../../core/logging/errors'
import type { TaggedLogger } from '../../core/logging/tagged-logger'
import { ObservableValue } from '../../core/observable-value'
import { SimpleEmitter } from '../../core/simple-emitter'
import {
  applyExtendIntervalToCourse,
  applyExtendIntervalToIntervals,
  type ExtendInterval,
  shiftTrainerModesByExtendInterval,
  shiftWorkoutTextsByExtendInterval,
} from '../../domain/rides/course'
import {
  type ControlMessage,
  type ExtendIntervalRequested,
  type PlayerInternalEvent,
  PlayerMessage,
  PlayerStageType,
  type StageRecord,
} from '../commands'
import { type CourseAtTick, type CourseInputs, makeCourseAtTick } from './course-at-tick'

/** The workout of a ride. The rider can change it while riding, for example by making the cooldown longer. */
export interface DynamicCourse {
  readonly courseEvents: ObservableValue<CourseAtTick>
  /** Tells that the rider has made the workout longer or undone that. `courseEvents` publishes the changed workout afterwards. */
  readonly didCommitExtendIntervalEvents: SimpleEmitter<ExtendInterval>
}

/** Events of the ride that can change its workout. Each method returns a function that unsubscribes. */
export interface PlayerHooks {
  /** Calls the listener at once and whenever the ride starts, pauses or ends. */
  subscribeToStage(listener: (record: StageRecord) => void): () => void
  subscribeToControlMessages(listener: (message: ControlMessage) => void): () => void
  /** Calls the listener in each second of the workout, before the target power of that second is read. */
  subscribeToTick(listener: (record: { tick: number }) => void): () => void
  subscribeToDispose(listener: () => void): () => void
  publishInternalEvent(event: PlayerInternalEvent): void
}

/** True if the rider can make the interval at this second of the workout longer. Screens use it to show the button. */
export const canExtendInterval = (
  course: CourseAtTick,
  stage: PlayerStageType | null,
  { requestedAtTick, isWarmupExtendable }: Pick<ExtendIntervalRequested, 'requestedAtTick' | 'isWarmupExtendable'>,
): boolean =>
  isUnderWay(stage) &&
  (course.isInExtendableCooldownInterval(requestedAtTick) || (isWarmupExtendable && course.isInExtendableWarmupInterval(requestedAtTick)))

/** The workout of a ride, whose warmup and cooldown the rider can make longer. */
export class ExtendIntervalDecorator implements DynamicCourse {
  readonly courseEvents: ObservableValue<CourseAtTick>
  readonly didCommitExtendIntervalEvents = new SimpleEmitter<ExtendInterval>()
  readonly #extendIntervalsNotUndone: ExtendInterval[] = []
  #stage: PlayerStageType | null = null
  #latestTick?: number

  constructor(
    initial: CourseAtTick,
    protected readonly hooks: PlayerHooks,
    protected readonly log: TaggedLogger,
  ) {
    this.courseEvents = new ObservableValue(initial)
    const subscriptions = new DisposerBag()
    subscriptions.add(
      hooks.subscribeToTick(({ tick }) => {
        this.#latestTick = tick
        this.onPlayerWillTick(tick)
      }),
      hooks.subscribeToStage(({ stage }) => void (this.#stage = stage)),
      // Before the ride starts there is no interval that the rider could make longer.
      hooks.subscribeToControlMessages(
        (message) => this.#latestTick !== undefined && this.onDecoratedControlMessageReceived(message, this.#latestTick),
      ),
    )
    hooks.subscribeToDispose(() => subscriptions.dispose())
  }

  protected get course(): CourseAtTick {
    return this.courseEvents.value
  }

  protected onPlayerWillTick(_tick: number) {}

  protected onDecoratedControlMessageReceived(message: ControlMessage, latestTick: number) {
    if (message.type !== PlayerMessage.ExtendIntervalRequested) return
    if (message.undo) this.#undoExtendInterval(message.requestedAtTick, latestTick)
    else this.#extendInterval(message)
  }

  protected rebuiltFromCurrent(changes: Partial<CourseInputs>): CourseAtTick {
    return makeCourseAtTick({ ...this.course, ...changes })
  }

  /** Tells observers that the workout has changed. If one of them throws, that's logged, and the ride goes on. */
  protected publish(course: CourseAtTick) {
    this.courseEvents.emit(course, this.#logFailure)
  }

  #extendInterval(request: ExtendIntervalRequested) {
    const { requestedAtTick: tick, duration } = request
    if (!canExtendInterval(this.course, this.#stage, request)) {
      return this.log.logWithIndexing(`Can't extend interval. ${JSON.stringify({ tick, stage: this.#stage })}`)
    }
    const start = this.course.sparsePoints.find((point) => point.seconds > tick)?.seconds
    if (start === undefined) return this.log.logWithIndexing('startOfNextInterval is undefined. This should not happen.')
    const extension = { start, duration, undo: false, applied: false }
    this.#extendIntervalsNotUndone.push(extension)
    this.#apply([extension], tick)
  }

  #undoExtendInterval(requestedAtTick: number, latestTick: number) {
    const extensions = this.#extendIntervalsNotUndone
    const newest = extensions.at(-1)
    if (!isUnderWay(this.#stage)) return this.log.logWithIndexing(`Can't extend interval in stage ${this.#stage}`)
    if (!newest) return this.log.logWithIndexing('No extend interval to undo')
    if (latestTick >= newest.start + newest.duration) {
      return this.log.logWithIndexing("Can't undo extend interval after the interval has ended.")
    }
    // Remove only the part of the added time that wasn't ridden yet. The rider may look at a later second in the chart, but only ridden
    // ones count.
    const ridden = Math.min(requestedAtTick, latestTick) - newest.start
    const removal = { ...newest, undo: true }
    const kept = ridden > 0 ? [{ ...newest, duration: ridden }] : []
    // The ridden part can be undone, too, once the rider has gone back in the workout.
    extensions.splice(-1, 1, ...kept)
    this.#apply([removal, ...kept], requestedAtTick)
  }

  #apply(extensions: readonly ExtendInterval[], requestedAtTick: number) {
    const { course } = this
    const moved = <T>(value: T, move: (value: T, extension: ExtendInterval) => T) => extensions.reduce(move, value)
    const next = this.rebuiltFromCurrent({
      sparsePoints: moved(course.sparsePoints, applyExtendIntervalToCourse),
      intervals: moved(course.intervals, applyExtendIntervalToIntervals),
      trainerModes: moved(course.trainerModes, shiftTrainerModesByExtendInterval),
      workoutTexts: course.isInExtendableCooldownInterval(requestedAtTick)
        ? course.workoutTexts
        : moved(course.workoutTexts, shiftWorkoutTextsByExtendInterval),
    })
    for (const extension of extensions) this.didCommitExtendIntervalEvents.emit(extension, this.#logFailure)
    this.publish(next)
  }

  readonly #logFailure = (error: unknown) =>
    this.log.logWithIndexing(`Somebody can't follow the change of the course. ${describeError(error)}`)
}

const isUnderWay = (stage: PlayerStageType | null) => stage === PlayerStageType.Running || stage === PlayerStageType.Paused
