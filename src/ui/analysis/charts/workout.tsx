import { Duration } from 'luxon'
import { observer } from 'mobx-react-lite'
import { useMemo } from 'react'
import { formatDuration } from '../../../domain/helpers/dates'
import { fillIntervalGaps } from '../../../domain/rides/course'
import type { Workout } from '../../../domain/workouts/workout'
import { isWholeWorkoutInterval } from '../../../domain/workouts/workout-text'
import { type ChartPoint, rideChartBaseOptions, type TimeChartOptions, targetColors } from '../../kit/time-chart/chart-options'
import { TimeChart } from '../../kit/time-chart/time-chart'
import { plannedEffortAt } from '../course-data'
import { messages } from '../messages'
import { missingText } from '../units'
import { chartHeight, Readings } from './base'

interface WorkoutProfileChartProps {
  workout: ProfileWorkout
  /** The member's FTP in watts. */
  ftp: number
  /** Height of the chart in pixels. */
  height?: number
}

type ProfileWorkout = Pick<Workout, 'points' | 'intervals'>

/** A chart of a workout's target power in watts. */
export const WorkoutProfileChart = observer(function WorkoutProfileChart({ workout, ftp, height }: WorkoutProfileChartProps) {
  const options = useMemo(() => profileOptions(workout, ftp), [workout, ftp])
  return <TimeChart id="workoutDetailsChart" options={options} height={height ?? chartHeight} />
})

function profileOptions(workout: ProfileWorkout, ftp: number): TimeChartOptions {
  const { points } = workout
  const lengthAt = intervalLengths(workout)
  return {
    ...rideChartBaseOptions({ ftp, duration: 1000 * (points.at(-1)?.seconds || 1) }),
    series: [
      {
        id: 'Workout',
        kind: 'area',
        color: targetColors,
        points: points.map(({ seconds, ftpPercent }): ChartPoint => [seconds * 1000, (ftp * ftpPercent) / 100]),
      },
    ],
    tooltip(time) {
      const effort = plannedEffortAt(points, time / 1000)
      if (effort === null) return null
      const length = lengthAt(time / 1000)
      const rows = [
        [messages.targetFtp, ftp ? `${Math.round(effort)}%` : missingText],
        [messages.target, ftp ? Math.round((ftp * effort) / 100) : missingText],
      ] as const
      const interval =
        length === undefined ? [] : [[messages.intervalTime, formatDuration(Duration.fromMillis(1000 * length), 'mm:ss')] as const]
      return <Readings time={time} rows={[...rows, ...interval]} />
    },
  }
}

/**
 * Returns a function that gives the length of the interval around a second of the workout. Gaps between named intervals count as intervals
 * too.
 */
function intervalLengths({ intervals, points }: ProfileWorkout) {
  const all = fillIntervalGaps(
    (intervals ?? []).map((interval) => ({ ...interval, isTest: false })),
    points,
  )
  const parts = all.length > 1 ? all.filter((interval) => !isWholeWorkoutInterval(interval)) : all
  return (second: number) => {
    const interval = parts.find(({ start, end }) => start <= second && second < end)
    return interval && interval.end - interval.start
  }
}
