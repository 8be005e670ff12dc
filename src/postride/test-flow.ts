import type { SurveyOption } from '../api/endpoints/surveys'
import { TestClock } from '../core/clock'
import type { ProgressionLevelSnapshot } from '../domain/progression/levels'
import type { RideSurvey } from '../domain/rides/survey/classification'
import { RideOutcome } from '../domain/rides/survey/ride-outcome'
import { PerceivedEffort, type SurveyElementStub } from '../domain/rides/survey/survey-elements'
import type { MemberRole } from '../enums/member'
import { ProgressionId } from '../enums/progression'
import { memberSettingDefaults } from '../members/setting-keys'
import { type FinishedRide, PostWorkoutServices } from './flow'
import type { RideResult } from './ride-result'

export const finishedRide: FinishedRide = {
  rideGuid: 'ride',
  workoutId: 12,
  progressionId: ProgressionId.Threshold,
  ftp: 250,
  originalFtp: 250,
  isIntroRide: false,
  isGroupWorkout: false,
}

const { Threshold, SweetSpot, Endurance } = ProgressionId

const stub = (kind: PerceivedEffort, text: string, level: number): SurveyElementStub => ({
  elementId: kind,
  kind,
  text,
  projections: [
    { id: Threshold, value: level },
    { id: SweetSpot, value: 4.4 },
    { id: Endurance, value: 3 },
  ],
})

export const survey: RideSurvey = {
  surveyType: RideOutcome.Pass,
  surveyElementStubs: [
    stub(PerceivedEffort.Easy, 'Easy', 5.6),
    stub(PerceivedEffort.Moderate, 'Moderate', 5.4),
    stub(PerceivedEffort.Hard, 'Hard', 5.2),
    stub(PerceivedEffort.VeryHard, 'Very Hard', 5),
    stub(PerceivedEffort.MaximumEffort, 'All Out', 4.9),
  ],
}

export const result: RideResult = {
  savedElementStub: survey.surveyElementStubs[2]!,
  confirmationType: 'celebration',
  progressionLevels: [
    { progressionId: Threshold, previousDisplayLevel: 4.8, displayFinalLevel: 5.2, workoutTarget: 5.1 },
    { progressionId: SweetSpot, previousDisplayLevel: 4.2, displayFinalLevel: 4.4 },
    { progressionId: Endurance, previousDisplayLevel: 3, displayFinalLevel: 3 },
  ],
  celebrationData: {
    mainProgressionZone: 'Threshold',
    mainProgressionFinal: 5.2,
    mainProgressionIncrease: 0.4,
    celebrate: true,
    secondaryProgressions: [{ title: 'Sweet Spot', finalNumber: 4.4, increase: 0.2 }],
  },
  postWorkoutDetection: null,
}

interface TestWorld {
  roles?: MemberRole[]
  /** Simulates the web service's request for a survey about the ride. Null means that there's nothing to ask. */
  getSurveyForWorkout?: PostWorkoutServices['classifications']['getSurveyForWorkout']
  clock?: TestClock
}

/** Stubs for the services that the screens after a ride use, for tests and sample screens. `told` records the calls, `lines` the log. */
export function flowServices({ roles = [], getSurveyForWorkout = async () => survey, clock = new TestClock() }: TestWorld = {}) {
  const told: unknown[] = []
  const tell = (...what: unknown[]) => void told.push(what)
  const lines: string[] = []
  const write = (line: string) => void lines.push(line)
  const levels = [
    { id: Threshold, progressionLevel: 4.8, roundedProgressionLevel: 4.8 },
    { id: SweetSpot, progressionLevel: 4.2, roundedProgressionLevel: 4.2 },
    { id: Endurance, progressionLevel: 3, roundedProgressionLevel: 3 },
  ] as ProgressionLevelSnapshot[]
  const services = new PostWorkoutServices(
    { current: { id: 7, hasRole: (role: MemberRole) => roles.includes(role) } as PostWorkoutServices['members']['current'] },
    {
      value: (key) => memberSettingDefaults[key as keyof typeof memberSettingDefaults] as any,
      addOrUpdate: async (...setting) => tell('setting', ...setting),
    },
    { syncMemberSetting: async () => true, syncProgressionLevels: async () => true },
    { getClassification: async () => null, getSurveyForWorkout, getSurveyElementStubsForWorkout: async () => survey.surveyElementStubs },
    {
      saveSurveyResponseLocally: async (...answer) => tell('answer', ...answer) as any,
      syncSurveyResponse: async () => {},
    },
    { resultOf: async () => result },
    { load: async () => {}, getValidProgressionLevels: () => levels.map((level) => ({ getSnapshot: () => level })) as any },
    { setProjectedProgressionChanges: async (...changes) => tell('levels', ...changes) },
    { get: () => null },
    { getOptions: async () => survey.surveyElementStubs as SurveyOption[] },
    { publish: async (message: any) => tell(message.type, message.payload ?? message.value) as any },
    { log: write, logWithIndexing: write, logWithoutIndexing: write } as any,
    clock,
  )
  return { services, told, lines, clock }
}
