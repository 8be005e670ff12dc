import type { SurveyResponsesEndpoint } from '../api/endpoints/surveys'
import { describeError } from '../core/logging/errors'
import type { TaggedLogger } from '../core/logging/tagged-logger'
import type { RideClassificationService, RideSurvey } from '../domain/rides/survey/classification'
import { RideOutcome } from '../domain/rides/survey/ride-outcome'
import type { LevelProjection, SurveyElementStub } from '../domain/rides/survey/survey-elements'
import { ProgressionId } from '../enums/progression'

/** What every answer brings in a preview, so that there's something to see. */
const projections: LevelProjection[] = [
  { id: ProgressionId.Tempo, value: 1.6974 },
  { id: ProgressionId.Endurance, value: 1 },
  { id: ProgressionId.Sprint, value: 1 },
  { id: ProgressionId.Anaerobic, value: 1.3107201 },
  { id: ProgressionId.Threshold, value: 1.22368 },
  { id: ProgressionId.SweetSpot, value: 2.56 },
  { id: ProgressionId.VO2Max, value: 1 },
]

/** The survey of a ride as administrators try it. Of one that hasn't been classified since the start, the web service is asked. */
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
