import { describeError } from '../core/logging/errors'
import { AiFtpUnavailableReason } from '../enums/ai-ftp'
import { WindowDisplayMode } from '../enums/windows'
import type { PostWorkoutDetection } from './ai-ftp/detection'
import type { PostWorkoutContext, PostWorkoutFlowViewModel, PostWorkoutServices, PostWorkoutState } from './flow'
import { buildProjectedProgressionChanges, type RideResult } from './ride-result'
import { PostWorkoutSurvey } from './survey'

/** Milliseconds of analysis before the survey. Riders see that their ride is being processed, and catch their breath. */
const analyzingTime = 1000
/** Milliseconds after which an empty summary closes itself. */
const emptySummaryTime = 8000

/** First step after a ride: the survey is loaded while the rider sees "Analyzing Workout...". */
export class AnalyzingWorkoutViewModel {
  constructor(private readonly flow: PostWorkoutFlowViewModel) {}

  /** Goes on to the next step or ends the steps, unless the step was already left. */
  async beginFakeAnalyzing(): Promise<void> {
    const { flow } = this
    const { context, player, services } = flow
    if (!context) return
    const isOver = () => flow.context !== context || flow.step !== 'analyzing_workout'
    const { isIntroRide, isGroupWorkout, isFtpTest } = context
    void flow.markPlanForAdaptation()
    const survey = isFtpTest || (isIntroRide && !isGroupWorkout) ? null : flow.loadSurveyData()
    await new Promise<void>((resolve) => services.clock.after(analyzingTime, resolve))
    if (isOver()) return
    player?.toggleMinimalMode(WindowDisplayMode.Normal)
    if (isIntroRide) return flow.leave()
    // In a group the survey keeps loading, and is shown when the rider leaves.
    if (isGroupWorkout) return flow.quit()
    if (isFtpTest) return flow.goToPostFtpTestResult()
    const data = await survey
    if (isOver()) return
    if (data) flow.goToSurvey(data.surveyOptionStubs, data.survey)
    else flow.goToWorkoutComplete()
  }
}

export type StateIn<Step extends PostWorkoutState['step']> = Extract<PostWorkoutState, { step: Step }>

/** Creates the survey for the survey step. An answer leads to the summary, or past it if there's nothing to show. */
export function surveyIn(flow: PostWorkoutFlowViewModel, state: StateIn<'survey'>): PostWorkoutSurvey {
  const { hasAiSimulationRole, isPlayground } = flow
  const { context, surveyType, surveyElementProjectionStubs: surveyElementStubs } = state
  const { rideGuid, workoutId } = context
  if (!rideGuid || workoutId === null) throw new Error('A survey is about a ride of a workout')
  const { responses, settings, sync, results, log } = flow.services
  return new PostWorkoutSurvey(
    { ...context, rideGuid, workoutId },
    { surveyType, surveyElementStubs },
    { responses, settings, sync, log, results: hasAiSimulationRole ? null : results },
    (result) => {
      if (flow.state !== state) return
      if (result) flow.goToSummary(result)
      else flow.goToWorkoutComplete()
    },
    isPlayground,
  )
}

/** View model of the summary after a ride, with the changed levels. */
export class PostWorkoutSummaryViewModel {
  readonly hasInvalidBioMetrics: boolean
  #stopGuard = () => {}

  constructor(
    private readonly flow: PostWorkoutFlowViewModel,
    private readonly state: StateIn<'summary'>,
  ) {
    this.hasInvalidBioMetrics = hasInvalidBioMetrics(state.postWorkoutDetection)
  }

  get summaryInformation() {
    const { context, postWorkoutDetection, progressionLevels, celebrationData } = this.state
    return {
      ftp: context.ftp,
      postWorkoutDetectionCheck: postWorkoutDetection,
      progressionLevels,
      celebrationData,
      onNext: this.goToWorkoutComplete,
    }
  }

  /** Stores the levels, and closes the summary by itself if it's empty. Returns a function that stops waiting for that. */
  init(): () => void {
    const { isPlayground, services } = this.flow
    if (!isPlayground) void keepLevels(services, this.state.context, this.state)
    this.#stopGuard = this.flow.services.clock.after(emptySummaryTime, () => this.#guard())
    return this.#stopGuard
  }

  readonly goToWorkoutComplete = () => {
    this.#stopGuard()
    // The steps may already have ended while the member was looking at pages about the FTP.
    if (this.flow.state) this.flow.goToWorkoutComplete()
  }

  #guard() {
    const { celebrationData, postWorkoutDetection } = this.state
    const { log } = this.flow.services
    const shown = celebrationData ? 'celebration data' : postWorkoutDetection?.detection ? 'AI FTP detection' : null
    if (shown) return log.logWithoutIndexing(`GSOD timer triggered but not quitting: ${shown} available`)
    log.logWithIndexing('GSOD timer triggered: No celebration data and no AI FTP detection available, quitting post-workout flow')
    this.flow.leave(this.hasInvalidBioMetrics)
  }
}

/** Stores the projected levels, which the ride's pages show until the web service has computed its own. */
export async function keepLevels(
  { levelChanges, log }: Pick<PostWorkoutServices, 'levelChanges' | 'log'>,
  { rideGuid, progressionId, initialProgressionLevels }: PostWorkoutContext,
  { savedElementStub, confirmationType }: RideResult,
) {
  if (!rideGuid || !progressionId) return
  try {
    const isKept = confirmationType !== 'celebration'
    const changes = buildProjectedProgressionChanges(progressionId, savedElementStub, initialProgressionLevels, isKept)
    await levelChanges.setProjectedProgressionChanges(rideGuid, changes, initialProgressionLevels)
  } catch (error) {
    log.logWithIndexing(`Could not keep the levels that ride ${rideGuid} has changed: ${describeError(error)}`)
  }
}

/** True if the web service can't detect an FTP because the weight or date of birth is invalid. */
export function hasInvalidBioMetrics(check: PostWorkoutDetection | null): boolean {
  const reason = check?.detection ? undefined : check?.details?.reason
  return reason === AiFtpUnavailableReason.InvalidDateOfBirth || reason === AiFtpUnavailableReason.InvalidWeight
}
