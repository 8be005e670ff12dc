import { isWholeWorkoutInterval, type WorkoutInterval } from '../../domain/workouts/workout-text'
import type { CourseAtTick } from './course-at-tick'

/**
 * Finds the interval of a workout at this second. If there are several, the one that starts first wins, then the longest. With
 * `doesEndCount` the second `end` is part of an interval.
 */
export function intervalContainingTick({ intervals }: Pick<CourseAtTick, 'intervals'>, tick: number, doesEndCount: boolean) {
  const contains = ({ start, end }: WorkoutInterval) => start <= tick && (tick < end || (doesEndCount && tick === end))
  return parts(intervals)
    .filter(contains)
    .sort((a, b) => a.start - b.start || b.end - a.end)[0]
}

/** Second of the workout to which the rider can skip from the current interval. Null in the last interval. */
export function nextIntervalStart(course: Pick<CourseAtTick, 'intervals' | 'lastTick'>, tick: number): number | null {
  const current = intervalContainingTick(course, tick, tick === course.lastTick)
  if (!current) return null
  const next = Math.min(
    ...parts(course.intervals)
      .map(({ start }) => start)
      .filter((start) => start > current.start && start >= current.end),
  )
  return next < (course.lastTick ?? Number.POSITIVE_INFINITY) ? next : null
}

const parts = (intervals: readonly WorkoutInterval[]) => intervals.filter((interval) => !isWholeWorkoutInterval(interval))
