import { type CoursePoint, isWholeWorkoutInterval, type WorkoutInterval } from '../../domain/workouts/workout-text'

/** Cuts the course at a tick. It ends with the target power of that tick. */
export function cutPointsAt(points: readonly CoursePoint[], tick: number): readonly CoursePoint[] {
  const at = points.findIndex((point) => point.seconds >= tick)
  const next = points[at]
  if (!next) return points
  // Two points, since points come in pairs: start and end of a line.
  if (tick === 0) return [points[0]!, points[0]!]
  if (next.seconds === tick) return points.slice(0, at + 1)
  const before = points[at - 1] ?? next
  const share = at > 0 ? (tick - before.seconds) / (next.seconds - before.seconds) : 0
  return [...points.slice(0, at), { seconds: tick, ftpPercent: before.ftpPercent + share * (next.ftpPercent - before.ftpPercent) }]
}

/** Cuts intervals at a tick. The one over the whole workout is always kept, as the ride's totals are taken from it. */
export const cutIntervalsAt = (intervals: readonly WorkoutInterval[], tick: number): WorkoutInterval[] =>
  intervals
    .filter((interval) => interval.start < tick || isWholeWorkoutInterval(interval))
    .map((interval) => ({ ...interval, end: Math.min(interval.end, tick) }))

/** The course of a ride that ended at this tick. */
export const endedAt = <Course extends { sparsePoints: readonly CoursePoint[]; intervals: readonly WorkoutInterval[] }>(
  course: Course,
  tick: number,
): Course => ({ ...course, sparsePoints: cutPointsAt(course.sparsePoints, tick), intervals: cutIntervalsAt(course.intervals, tick) })
