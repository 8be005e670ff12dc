import type { WorkoutType } from '../../enums/activity'
import type { Locale } from '../../enums/member'
import type { ProgressionId } from '../../enums/progression'
import type { ClientSupportLevel, ExternalService } from '../../enums/services'
import { boolean, duration, json, moment, momentText, number, type Row, table, text, withMemberKey } from '../shapes'

/** A named part of a workout. `start` and `end` are in seconds from the start of the workout. */
export interface WorkoutInterval {
  start: number
  end: number
  name: string
}

export const workout = table('Workout', {
  id: number.key,
  alternateDescription: text.orNull,
  averageFtpPercent: number,
  clientSupportLevel: number.as<ClientSupportLevel>(),
  /** The course of the workout: pairs of seconds and percent of FTP, such as `0,50;90,50;90,100`. */
  coursePoints: text,
  created: moment,
  /** The id of the member who created the workout; 1 for workouts of the catalogue. */
  creatorId: number.in('memberId'),
  description: text.orNull,
  duration,
  externalProviderType: number.as<ExternalService>().orNull,
  externalWorkoutId: text.orNull,
  ftpMultiplier: number.orNull,
  goals: text.orNull,
  hasBurstInterval: boolean,
  hasShortInterval: boolean,
  hasMediumInterval: boolean,
  hasLongInterval: boolean,
  hasText: boolean,
  intensityFactor: number,
  intervals: json.as<WorkoutInterval[]>(),
  isActive: boolean,
  name: text,
  outsideEquivalentId: number.orNull,
  profileId: number.orNull,
  progressionId: number.as<ProgressionId>().orNull,
  progressionLevel: number.orNull,
  tss: number,
  type: number.as<WorkoutType>(),
  updated: moment,
})
export type WorkoutRow = Row<typeof workout>

export const workoutTranslation = table('Workout_Translation', {
  id: number.key.in('workoutId'),
  locale: text.as<Locale>(),
  alternateDescription: text.orNull.in('workoutAlternateDescription'),
  description: text.in('workoutDescription'),
  goals: text.orNull.in('goalDescription'),
  /** The texts that riders see during the workout, as a JSON list. The class `Workout` parses it. */
  textData: text.orNull.in('workoutTextData'),
  updated: momentText,
})
export type WorkoutTranslationRow = Row<typeof workoutTranslation>

/** Columns for the difficulty of a workout or an activity: its level in each training zone. */
export const levels = {
  endurance: number.orNull,
  tempo: number.orNull,
  sweetSpot: number.orNull,
  threshold: number.orNull,
  vo2Max: number.orNull,
  anaerobic: number.orNull,
  primaryProgressionId: number.as<ProgressionId>().orNull,
  updated: momentText,
}

export const workoutLevel = table('WorkoutLevel', {
  id: text.key,
  workoutId: number,
  ...levels,
})
export type WorkoutLevelRow = Row<typeof workoutLevel>

/** A view of the workouts' levels of difficulty, with one row for each training zone in which a workout has a level. */
export const workoutLevelView = table('WorkoutLevelView', {
  id: text.key,
  workoutId: number,
  progressionId: number.as<ProgressionId>(),
  value: number,
  isPrimary: boolean,
  updated: momentText,
})
export type WorkoutLevelViewRow = Row<typeof workoutLevelView>

export const workoutProfile = table('WorkoutProfile', {
  id: number.key,
  name: text,
  updated: moment,
})
export type WorkoutProfileRow = Row<typeof workoutProfile>

export const workoutProfileTranslation = table('WorkoutProfile_Translation', {
  id: number.key.in('workoutProfileId'),
  locale: text.as<Locale>(),
  name: text.orNull,
  updated: moment,
})

export const workoutFavorite = withMemberKey(
  table('WorkoutFavorite', {
    id: number.key.in('workoutId'),
    isSynchronized: boolean,
    memberId: number,
    updated: moment.orNull,
    value: boolean.in('isFavorite'),
  }),
  'memberId',
)
export type WorkoutFavoriteRow = Row<typeof workoutFavorite>

/** Tells which workouts each member on this computer can see. */
export const memberWorkout = table('MemberWorkout', {
  id: number.key,
  memberId: number,
  workoutId: number,
})
export type MemberWorkoutRow = Row<typeof memberWorkout>
