import { durationToClockParts } from '../../../../domain/helpers/dates'
import { percentOf } from '../../../../domain/helpers/numbers'
import type { Workout } from '../../../../domain/workouts/workout'
import { workoutItemType } from '../figures'
import { type CardItem, type CardMember, factorText, plainItem, wholeFigure } from './card-item'

/** What a card shows for a workout from the catalogue, as in a list. */
export const workoutCard = (workout: Workout, { ftp }: CardMember): CardItem => ({
  ...plainItem,
  id: `${workout.id}`,
  name: workout.name,
  type: workoutItemType,
  workout,
  isOutside: workout.isOutside,
  figures: {
    duration: durationToClockParts(workout.duration),
    tss: wholeFigure(workout.tss),
    intensityFactor: factorText(workout.intensityFactor),
    kj: wholeFigure(percentOf(workout.averageFtpPercent, ftp)),
  },
})
