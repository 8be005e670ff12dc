import { durationToClockParts } from '../../../../domain/helpers/dates'
import type { WorkoutRecord } from '../../../../domain/rides/workout-record'
import { ActivityType } from '../../../../enums/activity'
import { OpenType } from '../../../../enums/planning'
import { workoutItemType } from '../figures'
import { type CardItem, type CardMember, factorText, outsideFigures, plainItem, wholeFigure } from './card-item'
import { timeIn } from './planned-activity'

export function rideCard(ride: WorkoutRecord, { isMetric }: CardMember): CardItem {
  const { id, name, isOutside, matchedActivity } = ride
  return {
    ...plainItem,
    id,
    name,
    isOutside,
    isComplete: true,
    workoutRecord: ride,
    plannedActivity: matchedActivity ?? null,
    type: ride.workout ? workoutItemType : ActivityType.Cycling,
    workout: ride.workoutOrMatchedActivityWorkout,
    openType: matchedActivity?.openType ?? OpenType.None,
    timeOfDay: timeIn(ride),
    recommendationReason: matchedActivity?.recommendationReason ?? null,
    figures: {
      duration: durationToClockParts(ride.displayDuration),
      tss: wholeFigure(ride.tss),
      potentialTss: wholeFigure(ride.potentialTss),
      intensityFactor: ride.hasPowerData ? factorText(ride.intensityFactor) : null,
      potentialIntensityFactor: factorText(ride.potentialIntensityFactor),
      kj: wholeFigure(ride.kj),
      potentialKj: wholeFigure(ride.potentialKj),
      normalizedPower: wholeFigure(ride.normalizedPower),
      ...outsideFigures(ride, isMetric),
    },
  }
}
