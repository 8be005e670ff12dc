import type { SurveyResponsesEndpoint } from '../api/endpoints/surveys'
import { describeError } from '../core/logging/errors'
import type { TaggedLogger } from '../core/logging/tagged-logger'
import type { RideClassificationService, RideSurvey } from '../domain/rides/survey/classification'
import { RideOutcome } from '../domain/rides/survey/ride-outcome'
import type { LevelProjection, SurveyElementStub } from '../domain/rides/survey/survey-elements'
import { ProgressionId } from '../enums/progression'

/** Sample levels in the training zones, which administrators see after any answer in a preview of the survey. */
const projections: LevelProjection[] = [
  { id: ProgressionId.Tempo, value: 1.6974 },
  { id: ProgressionId.Endurance, value: 1 },
  { id: ProgressionId.Sprint, value: 1 },
  { id: ProgressionId.Anaerobic, value: 1.3107201 },
  { id: ProgressionId.Threshold, value: 1.22368 },
  { id: ProgressionId.SweetSpot, value: 2.56 },
  { id: ProgressionId.VO2Max, value: 1 },
]

/**
 * Loads the survey about an old ride, as a preview for administrators. The web service is asked for the answers if this application hasn't
 * received them.
 */
export async function previewSurvey(
  classifications: Pick<RideClassificationService, 'getSurveyElementStubsForWorkout'>,
  endpoint: Pick<SurveyResponsesEndpoint, 'getOptions'>,
  rideGuid: string | null,
  log: Pick<TaggedLogger, 'log'>,
): Promise<RideSurvey> {
  const stubs = await classifications.getSurveyElementStubsForWorkout(rideGuid).catch((error) => {
    log.log('The survey has no answers to preview:', describeError(error))
    return null
  })
  const options: readonly SurveyElementStub[] = stubs?.length ? stubs : rideGuid ? await endpoint.getOptions(rideGuid) : []
  return { surveyType: RideOutcome.Pass, surveyElementStubs: options.map((stub) => ({ ...stub, projections })) }
}
