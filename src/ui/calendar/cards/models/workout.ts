import { durationToClockParts } from '../../../../domain/helpers/dates'
import { percentOf } from '../../../../domain/helpers/numbers'
import type { Workout } from '../../../../domain/workouts/workout'
import { workoutItemType } from '../figures'
import { type CardItem, type CardMember, factorText, plainItem, wholeFigure } from './card-item'

/** Card data of a catalogue workout, as shown in a list. */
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
