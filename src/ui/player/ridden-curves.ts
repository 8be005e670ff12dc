import type { CourseAtTick } from '../../player/course/course-at-tick'
import { roundTargetPower } from '../../player/course/course-at-tick'
import { intervalContainingTick } from '../../player/course/intervals'
import type { RecordedTick } from '../../player/interval-summaries'
import type { ChartPoint } from '../kit/time-chart/chart-options'

const curves = ['power', 'cadence', 'heartRate', 'target'] as const

/**
 * Points of the curves in the workout chart, such as power and heart rate. Each second of the ride adds new points and leaves the others as
 * they are.
 */
export class RiddenCurves {
  power: ChartPoint[] = []
  cadence: ChartPoint[] = []
  heartRate: ChartPoint[] = []
  target: ChartPoint[] = []
  #count = 0
  #last: RecordedTick | undefined

  /**
   * Adds the seconds that were ridden since the last call. Seconds after `shownTick`, the second that the chart marks as current, are left
   * out.
   */
  follow(seconds: readonly RecordedTick[], shownTick: number | null, course: CourseAtTick | null): this {
    const isAhead = shownTick !== null && (seconds.at(-1)?.ticks ?? 0) > shownTick
    const count = isAhead ? seconds.findLastIndex(({ ticks }) => ticks <= shownTick) + 1 : seconds.length
    if (count < this.#count || seconds[this.#count - 1] !== this.#last) {
      for (const curve of curves) this[curve] = []
      this.#count = 0
      this.#last = undefined
    }
    // `slice` copies the new seconds at once. Reading them one by one from a MobX array would take much longer.
    for (const second of seconds.slice(this.#count, count)) this.#add(second, course)
    this.#count = count
    return this
  }

  #add(second: RecordedTick, course: CourseAtTick | null) {
    const { ticks: tick, power, cadence, heartRate, leftTargetPower, rightTargetPower } = second
    const before = this.#last
    for (let missing = before ? before.ticks + 1 : tick; missing < tick; missing++) {
      for (const curve of curves) this[curve].push([missing * 1000, null])
    }
    const time = tick * 1000
    this.power.push([time, power])
    this.cadence.push([time, cadence])
    this.heartRate.push([time, heartRate])
    const { leftWatts, rightWatts } = course ? roundTargetPower(course.targetPowerAtTickUnrounded(tick)) : { leftWatts: 0, rightWatts: 0 }
    if ((leftWatts ?? 0) !== (rightWatts ?? 0)) {
      const previous = before?.ticks === tick - 1 ? before.rightTargetPower : null
      this.target.push([time, leftTargetPower || (previous ?? leftTargetPower)])
    }
    this.target.push([time, rightTargetPower])
    this.#last = second
  }
}

/** Range of seconds that the chart of a single interval shows: the interval at `tick`, and a tenth of its length before and after it. */
export function intervalWindow(course: CourseAtTick, tick: number): readonly [from: number, to: number] | null {
  const end = course.sparsePoints.at(-1)!.seconds
  const interval = intervalContainingTick(course, tick, tick === end)
  if (!interval) return null
  const margin = 0.1 * (interval.end - interval.start)
  return [
    interval.start <= 0 ? 0 : Math.floor(Math.max(0, interval.start - margin)),
    interval.end >= end ? interval.end : Math.ceil(Math.min(end, interval.end + margin)),
  ]
}
