import { use, useEffect, useState } from 'react'
import { DayIntensity } from '../../enums/planning'
import { CustomPlansStore } from '../../planning/coaching/custom-plans'
import { defaultDayIntensity } from '../../planning/day-intensity'
import type { PlannedActivity } from '../../planning/planned-activity'
import { ScreenServicesContext } from '../kit/window-frame/screen-services'
import { useService } from '../shell/use-view-model'

export type OpenRide = Pick<PlannedActivity, 'date' | 'isOpenRide' | 'originalDayOfWeek' | 'isRecoveryWeek' | 'isYellowDayAdaptation'>

/**
 * React hook that returns how hard a ride without a workout should be, according to the training plan for its day. Call it in a MobX
 * observer.
 */
export function useDayIntensity(ride: OpenRide): DayIntensity {
  const { date, isOpenRide, originalDayOfWeek } = ride
  const isEasy = ride.isRecoveryWeek || ride.isYellowDayAdaptation
  const plans = useService(CustomPlansStore)
  const { logger } = use(ScreenServicesContext)
  const [intensity, setIntensity] = useState(DayIntensity.None)
  useEffect(() => {
    setIntensity(DayIntensity.None)
    if (!isOpenRide) return
    let isWanted = true
    plans
      .styleOn(date)
      .then((style) => defaultDayIntensity(originalDayOfWeek ?? 0, { ...style, isOpenRide, isEasy }))
      .then((found) => isWanted && setIntensity(found))
      .catch((error) => logger('DayIntensity').logWithIndexing('Failed to load the intensity of the day:', error))
    return () => {
      isWanted = false
    }
  }, [logger, plans, date, isOpenRide, originalDayOfWeek, isEasy])
  return intensity
}
