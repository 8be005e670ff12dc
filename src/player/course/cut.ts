import { type CoursePoint, isWholeWorkoutInterval, type WorkoutInterval } from '../../domain/workouts/workout-text'

/** Shortens a workout's power curve, so that it ends at this second with the target power that it has there. */
export function cutPointsAt(points: readonly CoursePoint[], tick: number): readonly CoursePoint[] {
  const at = points.findIndex((point) => point.seconds >= tick)
  const next = points[at]
  if (!next) return points
  // The curve needs at least two points, since each of its lines has a start and an end.
  if (tick === 0) return [points[0]!, points[0]!]
  if (next.seconds === tick) return points.slice(0, at + 1)
  const before = points[at - 1] ?? next
  const share = at > 0 ? (tick - before.seconds) / (next.seconds - before.seconds) : 0
  return [...points.slice(0, at), { seconds: tick, ftpPercent: before.ftpPercent + share * (next.ftpPercent - before.ftpPercent) }]
}

/**
 * Shortens a workout's list of intervals, so that it ends at this second. The interval over the whole workout is always kept, as the ride's
 * totals are taken from it.
 */
export const cutIntervalsAt = (intervals: readonly WorkoutInterval[], tick: number): WorkoutInterval[] =>
  intervals
    .filter((interval) => interval.start < tick || isWholeWorkoutInterval(interval))
    .map((interval) => ({ ...interval, end: Math.min(interval.end, tick) }))

/** Shortens the workout of a ride that ended at this second. */
export const endedAt = <Course extends { sparsePoints: readonly CoursePoint[]; intervals: readonly WorkoutInterval[] }>(
  course: Course,
  tick: number,
): Course => ({ ...course, sparsePoints: cutPointsAt(course.sparsePoints, tick), intervals: cutIntervalsAt(course.intervals, tick) })
