import type { Duration } from 'luxon'
import { makeAutoObservable } from 'mobx'
import { formatTimeOfDay, parseDuration } from '../../../domain/helpers/dates'
import { ActivityType } from '../../../enums/activity'
import type { DayOfWeek } from '../../../enums/calendar'
import { DayIntensity, OpenType, PlanItemType } from '../../../enums/planning'
import { defaultDayIntensity, type PlanStyle } from '../../../planning/day-intensity'
import type { TrainingSlot, TrainingWeek } from '../../../planning/plans'
import { type TemplateWorkout, type WeekStats, weekdays } from './week-stats'

// No screen uses this code for building training plans yet: members build their plans on hosted web pages.

/**
 * All workouts of one sport that a training plan has on a weekday, with their shortest and longest duration, and what the member prefers
 * for them.
 */
export interface DayWorkoutPreferences {
  activityType: ActivityType
  icon: 'bicycle' | 'run' | 'swim'
  /** The weekday on which the training plan has these workouts. The member may move them to another day. */
  number: DayOfWeek
  maxIntensityFactor: number | null
  minDuration: Duration | null
  preferredDuration: number | null
  maxDuration: Duration | null
  maxIntensityRating: number | null
  /** Shortest distance in metres. */
  minDistance: number | null
  maxDistance: number | null
  useOutsideAlternatives: boolean
  dayRating: DayIntensity
  timeOfDay: Duration | null
  openType: OpenType
}

/** A weekday of a training plan, with the workouts of all its weeks. */
export class PlanDayModel {
  /** True while a workout is dragged over the day. */
  isHovering = false

  constructor(
    readonly day: DayOfWeek,
    public plannedWorkouts: DayWorkoutPreferences[] = [],
  ) {
    makeAutoObservable(this)
  }

  addWorkout(preferences: DayWorkoutPreferences) {
    this.plannedWorkouts.push(preferences)
  }

  removeWorkout({ activityType, number }: Pick<DayWorkoutPreferences, 'activityType' | 'number'>) {
    const at = this.plannedWorkouts.findIndex((slot) => slot.activityType === activityType && slot.number === number)
    if (at < 0) console.warn('Workout not found to be removed')
    else this.plannedWorkouts.splice(at, 1)
  }
}

export interface PlanDayOptions extends Partial<PlanStyle> {
  /**
   * True if the weeks belong to a single block of the plan. A block has its own settings for masters (older riders) and for the mix of hard
   * and easy days.
   */
  isAlteringByBlock?: boolean
  isTriPlan?: boolean
}

/** Returns the seven weekdays of a training plan with their workouts. `chosen` holds what the member has preferred for them so far. */
export function buildPlanDays(
  weeks: readonly WeekStats[],
  chosen: TrainingWeek | null,
  { isAlteringByBlock = false, isTriPlan = false, isMasters = false, isPolarized = false }: PlanDayOptions = {},
): PlanDayModel[] {
  const style = isAlteringByBlock && weeks[0] ? weeks[0] : { isMasters, isPolarized }
  const rideRating = (factor: number, day: DayOfWeek) => (isTriPlan ? ratingOf(factor, 0.7, 0.86) : defaultDayIntensity(day, style))

  return weekdays.map((weekday, day) => {
    const byWeek = weeks.map(({ week }) => week[weekday])
    const workoutsOf = (activityType: ActivityType) =>
      byWeek.flatMap((items) => items.flatMap(({ workout }) => (workout.activityType === activityType ? workout : [])))
    /**
     * Returns what the member has chosen for each group of workouts that takes place on this weekday. They may have moved it here from
     * another day.
     */
    const slotsOf = (sport: Sport, rangesOn: (number: DayOfWeek) => Partial<DayWorkoutPreferences>, isOutside = false) => {
      const ofSport = (chosen?.[day] ?? []).filter(({ activityType }) => activityType === sport.activityType)
      const slots: Partial<TrainingSlot>[] = ofSport.length ? ofSport : [{ day, useOutsideAlternatives: isOutside }]
      return slots.map((slot) => ({ ...empty, ...sport, ...choicesOf(slot), number: slot.day!, ...rangesOn(slot.day!) }))
    }

    const rides = byWeek.map((items) =>
      items.flatMap(({ type, workout }) => {
        const counts = type === PlanItemType.PlanWorkout && (weeks.length === 1 || !uncounted.includes(workout.id))
        return workout.activityType === ActivityType.Cycling && counts ? workout : []
      }),
    )
    const factors = rides.map((ofWeek) => Math.max(0, ...ofWeek.map(({ intensityFactor }) => intensityFactor)))
    const maxIntensityFactor = isAlteringByBlock ? Math.max(0, ...factors) : (factors.find((factor) => factor > 0) ?? 0)
    const isOutside = rides.at(-1)?.some((ride) => ride.isOutside) ?? false
    const rideRange = durationsOf(rides.flat())
    const runs = workoutsOf(ActivityType.Running)
    const runRange = durationsOf(runs)
    const swims = workoutsOf(ActivityType.Swimming)
    const distances = swims.map(({ distance }) => distance ?? 0)

    return new PlanDayModel(day, [
      ...(rideRange
        ? slotsOf(bicycle, (number) => ({ ...rideRange, maxIntensityFactor, dayRating: rideRating(maxIntensityFactor, number) }), isOutside)
        : []),
      ...(runRange ? slotsOf(run, () => ({ ...runRange, ...effortOf(runs) })) : []),
      ...(Math.max(0, ...distances) > 0
        ? slotsOf(swim, () => ({ minDistance: Math.min(...distances), maxDistance: Math.max(...distances), ...effortOf(swims) }))
        : []),
    ])
  })
}

/** Converts the member's preferences for training days to the format of the web service. */
export const trainingDaysFromPlanDays = (planDays: readonly PlanDayModel[]): TrainingWeek =>
  planDays.map(({ plannedWorkouts }) =>
    plannedWorkouts.map(({ number: day, activityType, useOutsideAlternatives, timeOfDay, preferredDuration, openType }) => ({
      day,
      activityType,
      useOutsideAlternatives,
      preferredDuration,
      openType,
      timeOfDay: timeOfDay && formatTimeOfDay(timeOfDay),
    })),
  )

type Sport = Pick<DayWorkoutPreferences, 'activityType' | 'icon'>
const bicycle: Sport = { activityType: ActivityType.Cycling, icon: 'bicycle' }
const run: Sport = { activityType: ActivityType.Running, icon: 'run' }
const swim: Sport = { activityType: ActivityType.Swimming, icon: 'swim' }

/**
 * Ids of workouts such as tests of the threshold power. They don't count when the usual duration and intensity of a weekday are calculated,
 * unless there are no other workouts.
 */
const uncounted = [1270, 1271, 385142]

const empty = {
  maxIntensityFactor: null,
  minDuration: null,
  maxDuration: null,
  maxIntensityRating: null,
  minDistance: null,
  maxDistance: null,
  dayRating: DayIntensity.None,
}

const choicesOf = ({
  preferredDuration = null,
  openType = OpenType.None,
  timeOfDay,
  useOutsideAlternatives = false,
}: Partial<TrainingSlot>) => ({
  preferredDuration,
  openType,
  useOutsideAlternatives,
  timeOfDay: timeOfDay ? parseDuration(timeOfDay) : null,
})

/** Returns the shortest and the longest duration of the workouts. Undefined if none of them has a duration. */
function durationsOf(workouts: readonly TemplateWorkout[]) {
  const byLength = workouts.map(({ duration }) => duration).sort((a, b) => +a - +b)
  const minDuration = byLength[0]
  const maxDuration = byLength.at(-1)
  return minDuration && maxDuration?.toMillis() ? { minDuration, maxDuration } : undefined
}

function effortOf(workouts: readonly TemplateWorkout[]) {
  const maxIntensityRating = Math.max(0, ...workouts.map(({ intensityRating }) => intensityRating ?? 0))
  return { maxIntensityRating, dayRating: ratingOf(maxIntensityRating, 3, 7) }
}

function ratingOf(effort: number, easy: number, moderate: number): DayIntensity {
  if (effort <= easy) return DayIntensity.Easy
  return effort <= moderate ? DayIntensity.Moderate : DayIntensity.Difficult
}
