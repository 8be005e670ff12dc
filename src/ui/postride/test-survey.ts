/*
 * Builds surveys from fixed answers, so that screens can show them without a web service. The
 * efforts nest the reasons under the two hardest ratings, which gives a survey with a follow-up
 * question, while the reasons alone make a survey with a single page.
 */
import type { RideOutcome } from '../../domain/rides/survey/ride-outcome'
import { PerceivedEffort as Kind, type SurveyElementStub } from '../../domain/rides/survey/survey-elements'
import type { SurveyedRide } from '../../postride/ride-result'
import { PostWorkoutSurvey } from '../../postride/survey'

/**
 * The kind doubles as the id. A list may therefore contain each kind once, as the survey screen
 * uses the id as the React key.
 */
export const option = (kind: Kind, text: string, children: SurveyElementStub[] = []): SurveyElementStub => ({
  elementId: kind,
  kind,
  text,
  children,
})

export const reasons = [
  option(Kind.Time, 'Time Constraint'),
  option(Kind.Intensity, 'Too Intense'),
  option(Kind.Fatigue, 'Fatigued'),
  option(Kind.Nutrition, 'Under-fueled'),
  option(Kind.Sleep, 'Poor Sleep'),
  option(Kind.Stress, 'Stressed/Unmotivated'),
  option(Kind.Sick, 'Sick'),
  option(Kind.Injured, 'Injured'),
  option(Kind.DeviceIssue, 'Device issue'),
  option(Kind.Other, 'Other'),
]

export const efforts = [
  option(Kind.Easy, 'Easy'),
  option(Kind.Moderate, 'Moderate'),
  option(Kind.Hard, 'Hard'),
  option(Kind.VeryHard, 'Very Hard', reasons),
  option(Kind.MaximumEffort, 'Maximum Effort', reasons),
]

const ride: SurveyedRide = { rideGuid: 'ride', workoutId: 7, progressionId: null, initialProgressionLevels: [], classification: null }

/** Creates a survey for tests and sample screens. It stores nothing, and after a click on "Submit" it shows forever that it's saving. */
export function surveyOf(surveyType: RideOutcome, surveyElementStubs: SurveyElementStub[], { canSkip = false } = {}) {
  // Every setting reads as the opposite of `canSkip`, so it's true by default. The promise for the
  // result never settles, so code that awaits it gets no further.
  const services: any = {
    settings: { value: () => !canSkip },
    results: { resultOf: () => new Promise(() => {}) },
    log: { log() {} },
  }
  return new PostWorkoutSurvey(ride, { surveyType, surveyElementStubs }, services, () => {}, true)
}
