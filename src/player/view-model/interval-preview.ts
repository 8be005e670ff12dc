import { makeAutoObservable } from 'mobx'
import type { CoursePoint, WorkoutInterval } from '../../domain/workouts/workout-text'
import type { CourseAtTick } from '../course/course-at-tick'

/** An interval of the workout as the rider sees it in the list of coming ones. Its target power is steady, or rises or falls evenly. */
export interface PreviewInterval {
  readonly name: string
  /** Start and end in seconds. */
  readonly start: number
  readonly end: number
  /** Target power at the start and at the end of the interval, as factors of FTP: 0.5 is half of it. */
  readonly ftpRange: readonly [number, number]
}

/** An interval's end may differ by this many seconds from the point of the workout's power curve that belongs to it. */
const tolerance = 0.5

/** Lists the intervals of the workout, so that the rider sees what comes next. The list is only computed anew when the workout changes. */
export class IntervalNavigator {
  constructor(
    private readonly getCourse: () => CourseAtTick | null,
    private readonly getTick: () => number,
    private readonly isRampTest: () => boolean,
  ) {
    makeAutoObservable<this, 'getCourse' | 'getTick' | 'isRampTest'>(this, { getCourse: false, getTick: false, isRampTest: false })
  }

  get previewIntervals(): readonly PreviewInterval[] {
    const { sparsePoints = [], intervals = [] } = this.getCourse() ?? {}
    if (sparsePoints.length % 2) return []
    const pairs = sparsePoints.flatMap((point, index) => (index % 2 ? [[sparsePoints[index - 1]!, point] as const] : []))
    const chosen = shortestAtEachStart(intervals)
    return chosen.flatMap((interval, index) => {
      const name = this.#nameOf(interval, chosen.length > 1 && index === 0, chosen.length > 1 && index === chosen.length - 1)
      return pairsOf(interval, pairs)
        .filter(([start, end]) => end.seconds > start.seconds)
        .map(([start, end]) => {
          return { name, start: start.seconds, end: end.seconds, ftpRange: [start.ftpPercent / 100, end.ftpPercent / 100] as const }
        })
    })
  }

  /** Position of the current interval in the list, or -1 if there is none. */
  get currentIndex(): number {
    const current = this.previewIntervals[this.anchorIndex]
    return current && current.start <= this.getTick() ? this.anchorIndex : -1
  }

  /** Position of the first interval in the list that hasn't ended. */
  get anchorIndex(): number {
    const tick = this.getTick()
    const index = this.previewIntervals.findIndex(({ end }) => end > tick)
    return index < 0 ? this.previewIntervals.length : index
  }

  #nameOf({ name, isFake }: WorkoutInterval, isFirst: boolean, isLast: boolean): string {
    if (isFake) return isFirst ? 'Warmup' : isLast && !this.isRampTest() ? 'Cooldown' : 'Rest'
    // Removes the number from an interval's name: "Sweet Spot 2" becomes "Sweet Spot".
    return name.replace(/\s+\d+$/, '')
  }
}

type Pair = readonly [CoursePoint, CoursePoint]

/**
 * If several intervals start at the same second, this keeps only the shortest. The longer ones contain others, such as the one over the
 * whole workout.
 */
function shortestAtEachStart(intervals: readonly WorkoutInterval[]): WorkoutInterval[] {
  const chosen = new Map<number, WorkoutInterval>()
  for (const interval of intervals) {
    const other = chosen.get(interval.start)
    if (!other || interval.end < other.end) chosen.set(interval.start, interval)
  }
  return [...chosen.values()]
}

function pairsOf({ start, end }: WorkoutInterval, pairs: readonly Pair[]): readonly Pair[] {
  const first = nearest(pairs, start, 0)
  const last = nearest(pairs, end, 1)
  return first < 0 || last < 0 ? [] : pairs.slice(first, last + 1)
}

function nearest(pairs: readonly Pair[], seconds: number, side: 0 | 1): number {
  const distances = pairs.map((pair) => Math.abs(pair[side].seconds - seconds))
  const smallest = Math.min(...distances)
  return smallest <= tolerance ? distances.indexOf(smallest) : -1
}
