import { bisector } from 'd3-array'
import { mean } from '../../domain/helpers/numbers'
import type { RideSecond } from '../../domain/rides/file/ride-lines'
import type { CoursePoint } from '../../domain/workouts/workout-text'

const bySecond = bisector<CoursePoint, number>(({ seconds }) => seconds)

/**
 * The workout's target power at a second, in percent of FTP, or null after the workout's end. Where the target jumps, the new value counts.
 */
export function plannedEffortAt(course: readonly CoursePoint[], second: number): number | null {
  const at = bySecond.right(course, second)
  const before = course[at - 1] ?? { seconds: 0, ftpPercent: 0 }
  const next = course[at]
  if (!next) return course.length && second <= Math.ceil(before.seconds) ? before.ftpPercent : null
  const slope = (next.ftpPercent - before.ftpPercent) / (next.seconds - before.seconds)
  return before.ftpPercent + slope * (second - before.seconds)
}

/** Recorded road grades of 45 % or more are errors of the device, and count as 0. */
const steepest = 0.45

/** Grade of the road at one second of a ride, in percent: the mean over the two seconds before and the two after it. */
export function gradeAt(seconds: readonly RideSecond[], index: number): number | null {
  const { altitude, distance } = seconds[index]!
  const around = seconds.slice(Math.max(0, index - 2), index + 3)
  if ((altitude === null && distance === null) || around.length < 2) return null
  const grades = around.slice(1).map((second, before) => {
    const way = (second.distance ?? 0) - (around[before]!.distance ?? 0)
    const grade = way > 0 ? ((second.altitude ?? 0) - (around[before]!.altitude ?? 0)) / way : 0
    return Math.abs(grade) < steepest ? grade : 0
  })
  return 100 * mean(grades)
}
