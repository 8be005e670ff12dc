import { workoutProfileSvg } from '../../domain/rides/pictures/ride-svg'
import type { Workout } from '../../domain/workouts/workout'

interface WorkoutProfileProps {
  workout: Pick<Workout, 'points'>
  /** Width of the picture in pixels. */
  width: number
  height: number
  /** Draws the workout green instead of blue, as one to ride outside. */
  isOutside?: boolean
}

/** A small picture of a workout's course, which shows how hard each part is. */
export function WorkoutProfile({ workout, width, height, isOutside = false }: WorkoutProfileProps) {
  const svg = workoutProfileSvg(workout.points, { width, height }, isOutside)
  return <img alt="" src={`data:image/svg+xml,${encodeURIComponent(svg)}`} width={width} height={height} style={{ display: 'block' }} />
}
