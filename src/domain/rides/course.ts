import {
  type CoursePoint,
  isWholeWorkoutInterval,
  type RideText,
  type TrainerModeTransition,
  type WorkoutInterval,
} from '../workouts/workout-text'

/** Time by which the rider made an interval of the workout longer during the ride. With `undo` the rider took it back. */
export interface ExtendInterval {
  /** Second of the workout at which the added time begins. */
  start: number
  /** Seconds by which the interval became longer. */
  duration: number
  /** True if the workout's target powers in the same ride file have been shifted by the added time already. */
  applied: boolean
  undo: boolean
}

/** Makes the workout longer by the time that the rider added. Meanwhile the target power stays the same. */
export function applyExtendIntervalToCourse(points: readonly CoursePoint[], extension: ExtendInterval): readonly CoursePoint[] {
  if (extension.applied) return points
  const at = points.findIndex((point) => point.seconds >= extension.start)
  const first = points[at]
  if (!first) throw new Error('No course found after append')
  const shift = shiftOf(extension)
  const shifted = (rest: readonly CoursePoint[]) => rest.map((point) => ({ ...point, seconds: point.seconds + shift }))
  if (first.ftpPercent === points[at - 1]?.ftpPercent) return [...points.slice(0, at), ...shifted(points.slice(at))]
  const unchanged = points.slice(0, at + 1)
  // Where the target power was rising or falling, adding time inserts two points into the power curve, and undoing it removes them.
  return extension.undo ? [...unchanged, ...shifted(points.slice(at + 3))] : [...unchanged, { ...first }, ...shifted(points.slice(at))]
}

export function applyExtendIntervalToIntervals(
  intervals: readonly WorkoutInterval[],
  extension: ExtendInterval,
): readonly WorkoutInterval[] {
  if (extension.applied) return intervals
  const shifted = (second: number) => mapTickThroughExtension(second, extension)
  return intervals.map((interval) => ({ ...interval, start: shifted(interval.start), end: shifted(interval.end) }))
}

export const mapTickThroughExtension = (tick: number, extension: ExtendInterval): number =>
  tick < extension.start ? tick : tick + shiftOf(extension)

export const shiftTrainerModesByExtendInterval = (
  modes: readonly TrainerModeTransition[],
  extension: ExtendInterval,
): TrainerModeTransition[] => modes.map((mode) => ({ ...mode, tick: mapTickThroughExtension(mode.tick, extension) }))

export const shiftWorkoutTextsByExtendInterval = (texts: readonly RideText[], extension: ExtendInterval): RideText[] =>
  texts.map((text) => ({ ...text, startTicks: mapTickThroughExtension(text.startTicks, extension) }))

/** The added times that are left when each undo has cancelled the one before it. */
export function collapseUndoneExtensions(extensions: readonly ExtendInterval[]): ExtendInterval[] {
  const kept: ExtendInterval[] = []
  for (const extension of extensions) {
    if (extension.undo) kept.pop()
    else kept.push(extension)
  }
  return kept
}

/**
 * Completes the workout's list of intervals, so that each second belongs to one. The interval over the whole workout comes first; gaps are
 * filled with intervals that have `isFake`.
 */
export function fillIntervalGaps(intervals: readonly Omit<WorkoutInterval, 'isFake'>[], points: readonly CoursePoint[]): WorkoutInterval[] {
  const last = points.at(-1)
  if (!last) return []
  const sorted = intervals.map((interval) => ({ ...interval, isFake: false })).sort((a, b) => a.start - b.start || a.end - b.end)
  const filled: WorkoutInterval[] = sorted.filter(isWholeWorkoutInterval)
  let end = 0
  const fillUpTo = (start: number) => {
    if (start > end) filled.push({ name: 'Fake', start: end, end: start, isFake: true, isTest: false })
  }
  for (const interval of sorted.filter((interval) => !isWholeWorkoutInterval(interval))) {
    fillUpTo(interval.start)
    filled.push(interval)
    end = Math.max(end, interval.end)
  }
  fillUpTo(last.seconds)
  return filled
}

const shiftOf = ({ duration, undo }: ExtendInterval) => (undo ? -duration : duration)
