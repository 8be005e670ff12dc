import { SimpleEmitter } from '../core/simple-emitter'
import { isWholeWorkoutInterval, type WorkoutInterval } from '../domain/workouts/workout-text'
import type { CourseAtTick } from './course/course-at-tick'
import { intervalContainingTick } from './course/intervals'

/** A ridden second for the screens. */
export interface RecordedTick {
  readonly ticks: number
  readonly cadence: number | null
  readonly heartRate: number | null
  readonly power: number | null
  readonly speed: number | null
  /** Target power in watts at the start of the second, not rounded. */
  readonly leftTargetPower: number | null
  readonly rightTargetPower: number | null
}

/** Average readings of an interval that was ridden, in whole numbers. Null if nothing was measured. */
export interface PlayedIntervalSummary {
  readonly startTick: number
  readonly endTick: number
  readonly name: string
  readonly averageTargetPower: number | null
  readonly averagePower: number | null
  readonly averageHeartRate: number | null
  readonly averageCadence: number | null
  /** True if the workout has this interval. False for the whole workout, and for those that only fill a gap. */
  readonly isCourseInterval: boolean
  readonly isFake: boolean
}

/**
 * Returns a function that computes the averages of the current interval up to the given second, or null if there is no interval. During the
 * ride each call only adds the new seconds.
 */
export function trackIntervals(course: CourseAtTick, ticks: readonly RecordedTick[]): (tick: number) => PlayedIntervalSummary | null {
  let sums: IntervalSums | undefined
  return (tick) => {
    const interval = intervalContainingTick(course, tick, tick === course.lastTickToDisplay)
    if (!interval) return null
    if (sums?.interval !== interval || !sums.canGoOnTo(tick)) sums = new IntervalSums(interval, course, ticks)
    return sums.upTo(tick)
  }
}

/** Raises an event with the average readings of an interval when the rider reaches its end. */
export class IntervalCompletionTracker {
  readonly intervalCompletedEvents = new SimpleEmitter<PlayedIntervalSummary>()

  onTickRecorded(course: CourseAtTick | null, tick: number, ticks: readonly RecordedTick[]) {
    const interval = course && intervalContainingTick(course, tick, true)
    if (interval?.end === tick) this.intervalCompletedEvents.emit(new IntervalSums(interval, course!, ticks).upTo(tick - 1))
  }
}

class IntervalSums {
  readonly #target = new Average()
  readonly #power = new Average()
  readonly #heartRate = new Average()
  readonly #cadence = new Average()
  #next: number
  /** Last second that was added. */
  #last: RecordedTick | undefined

  constructor(
    readonly interval: WorkoutInterval,
    private readonly course: CourseAtTick,
    private readonly ticks: readonly RecordedTick[],
  ) {
    this.#next = ticks.findLastIndex((second) => second.ticks < interval.start) + 1
    this.#last = ticks[this.#next - 1]
  }

  /**
   * True if only new seconds have to be added to the averages. False if `tick` is an earlier second, or if the rider went back and rode
   * some seconds again.
   */
  canGoOnTo(tick: number): boolean {
    return this.#last === this.ticks[this.#next - 1] && (this.#last?.ticks ?? 0) <= tick
  }

  upTo(tick: number): PlayedIntervalSummary {
    for (; this.#next < this.ticks.length && this.ticks[this.#next]!.ticks <= tick; this.#next++) this.#add(this.ticks[this.#next]!)
    const { start, end, name, isFake } = this.interval
    return {
      startTick: start,
      endTick: end,
      name,
      averageTargetPower: this.#target.value,
      averagePower: this.#power.value,
      averageHeartRate: this.#heartRate.value,
      averageCadence: this.#cadence.value,
      isCourseInterval: !isFake && !isWholeWorkoutInterval(this.interval),
      isFake,
    }
  }

  #add(second: RecordedTick) {
    this.#last = second
    // Take the target power from the workout as it is now: the rider may have changed its intensity after this second was recorded.
    const target = this.course.targetPowerAtTickUnrounded(second.ticks).rightWatts
    this.#target.add(Math.round(target ?? 0), second.rightTargetPower !== null)
    this.#power.add(second.power, second.power !== null)
    this.#heartRate.add(second.heartRate, Boolean(second.heartRate))
    this.#cadence.add(second.cadence, Boolean(second.cadence))
  }
}

class Average {
  #sum = 0
  #count = 0

  get value(): number | null {
    return this.#count ? Math.round(this.#sum / this.#count) : null
  }

  add(value: number | null, doesCount: boolean) {
    this.#sum += value ?? 0
    if (doesCount) this.#count++
  }
}
