import { SimpleEmitter } from '../core/simple-emitter'
import { isWholeWorkoutInterval, type WorkoutInterval } from '../domain/workouts/workout-text'
import type { CourseAtTick } from './course/course-at-tick'
import { intervalContainingTick } from './course/intervals'

/** A ridden second, as screens show it. */
export interface RecordedTick {
  readonly ticks: number
  readonly cadence: number | null
  readonly heartRate: number | null
  readonly power: number | null
  readonly speed: number | null
  /** Not rounded, as the second began. */
  readonly leftTargetPower: number | null
  readonly rightTargetPower: number | null
}

/** How an interval was ridden, in whole numbers. Null is what wasn't measured. */
export interface PlayedIntervalSummary {
  readonly startTick: number
  readonly endTick: number
  readonly name: string
  readonly averageTargetPower: number | null
  readonly averagePower: number | null
  readonly averageHeartRate: number | null
  readonly averageCadence: number | null
  /** The workout names it. */
  readonly isCourseInterval: boolean
  readonly isFake: boolean
}

/**
 * Answers how the interval of a tick was ridden up to there; null where the course has none. While the ride goes on, only the
 * seconds are added that came since the last question.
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

/** Tells of each interval when its end is ridden. */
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
  /** The one before the next. */
  #last: RecordedTick | undefined

  constructor(
    readonly interval: WorkoutInterval,
    private readonly course: CourseAtTick,
    private readonly ticks: readonly RecordedTick[],
  ) {
    this.#next = ticks.findLastIndex((second) => second.ticks < interval.start) + 1
    this.#last = ticks[this.#next - 1]
  }

  /** Not back before what was added, and not when that was ridden again. */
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
    // The course may have another intensity by now.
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
