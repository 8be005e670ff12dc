import { useEffect, useState } from 'react'
import { OnlineService } from '../../../api/online'
import { WorkoutRecord } from '../../../domain/rides/workout-record'
import { WorkoutStore } from '../../../domain/workouts/stores'
import { DayColor } from '../../../enums/coaching'
import { MemberService } from '../../../members/member-service'
import { CalendarRecurrenceStore } from '../../../planning/calendar-recurrence'
import { DayStatusService } from '../../../planning/coaching/day-status'
import { dayIntensityLabel } from '../../../planning/day-intensity'
import { offlineWorkout, rideOfTheDay, selectNextWorkout } from '../../../planning/next-workout'
import { PlannedActivityService } from '../../../planning/planned-activities'
import type { PlannedActivity } from '../../../planning/planned-activity'
import { CalendarData } from '../../calendar/calendar-data'
import { PlanAdaptationsStore } from '../../planning/adaptations/store'
import { type OpenRide, useDayIntensity } from '../../planning/use-day-intensity'
import { useService } from '../../shell/use-view-model'

export interface NextWorkout {
  /** False while the training plan is still loading. */
  isKnown: boolean
  /**
   * The next planned activity. Without an internet connection, members can only ride inside, so it may have another workout than the stored
   * activity.
   */
  activity: PlannedActivity | null
  isToday: boolean
  /** True if the member may not see yet which workout comes next. */
  isHidden: boolean
  /** How much training the member can take today, if they should rest or take it easy. Otherwise null. */
  color: DayColor | null
  /** A ride that the member has done today, shown if the next workout is on another day. */
  todaysRide: WorkoutRecord | null
}

/** React hook for the member's next workout. The calling component must be a MobX observer. */
export function useNextWorkout(): NextWorkout {
  const { todaysDate } = useService(MemberService)
  const { isOnline } = useService(OnlineService)
  const planned = useService(PlannedActivityService)
  const series = useService(CalendarRecurrenceStore)
  const workouts = useService(WorkoutStore)
  const calendar = useService(CalendarData)
  const days = useService(DayStatusService)
  const adaptations = useService(PlanAdaptationsStore)
  const [isLoaded, setLoaded] = useState(false)
  useEffect(() => {
    void Promise.all([planned, series, workouts].map((rows) => rows.load())).then(() => setLoaded(true))
  }, [planned, series, workouts])
  const isKnown = isLoaded && todaysDate !== null
  const next = isKnown ? selectNextWorkout(planned.entityList, series.plannedActivities, todaysDate) : null
  const activity = next && !isOnline ? offlineWorkout(next, workouts, todaysDate!) : next
  useEffect(() => planned.setNextWorkout(next), [planned, next])
  useEffect(() => {
    if (!todaysDate || !isOnline) return
    void days.fetchPeriodStatuses(todaysDate)
    void adaptations.adaptStatusCheck()
  }, [days, adaptations, todaysDate, isOnline])

  const color = isKnown ? days.getDayStatus(todaysDate)?.color : null
  return {
    isKnown,
    activity,
    isToday: isKnown && +(activity?.date ?? 0) === +todaysDate,
    isHidden: !!next && (isOnline ? next.shouldShowUnrevealedAiCard : next.isUnrevealed),
    color: color === DayColor.Red || color === DayColor.Yellow ? color : null,
    todaysRide: isKnown ? rideOfTheDay(calendar.itemsOn(todaysDate).filter((item) => item instanceof WorkoutRecord)) : null,
  }
}

/**
 * React hook for a text that says how hard a ride without a structured workout should be, by the training plan. Empty if no plan says so.
 * The calling component must be a MobX observer.
 */
export function useOpenRideIntensity(ride: OpenRide): string {
  const { isOpenRide, isRecoveryWeek: isEasy } = ride
  return dayIntensityLabel(useDayIntensity(ride), { isOpenRide, isEasy })
}
