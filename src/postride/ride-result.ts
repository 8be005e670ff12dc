import type { ProjectedLevel } from '../domain/progression/zones'
import type { SurveyElementStub } from '../domain/rides/survey-elements'
import type { PostWorkoutDetection } from './ai-ftp/detection'

/** Whether a ride is celebrated, or its rider is told what may help the next time. */
export type ConfirmationKind = 'celebration' | 'education'

/** How the levels rise. */
export interface CelebrationData {
  mainProgressionZone: string
  mainProgressionFinal: number
  /** Zero or less when the level hasn't risen. */
  mainProgressionIncrease: number
  secondaryProgressions: { title: string; finalNumber: number; increase: number }[]
  celebrate: boolean
}

/** What an answer to the survey brings its rider. */
export interface RideResult {
  /** The answer itself, or the one above it when the member has named a reason. */
  savedElementStub: SurveyElementStub
  confirmationType: ConfirmationKind
  /** One for each zone that the answer speaks of. */
  progressionLevels: ProjectedLevel[]
  /** Missing when the answer says nothing about the ride's own zone. */
  celebrationData: CelebrationData | null
  /** Missing when the web service couldn't be asked. */
  postWorkoutDetection: PostWorkoutDetection | null
}
