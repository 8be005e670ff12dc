import { describeError } from '../core/logging/errors'
import { AiFtpUnavailableReason } from '../enums/ai-ftp'
import { WindowDisplayMode } from '../enums/windows'
import type { PostWorkoutDetection } from './ai-ftp/detection'
import type { PostWorkoutContext, PostWorkoutFlowViewModel, PostWorkoutServices, PostWorkoutState } from './flow'
import { buildProjectedProgressionChanges, type RideResult } from './ride-result'
import { PostWorkoutSurvey } from './survey'

/** Milliseconds for which "Analyzing Workout..." is shown before the survey, so that riders can catch their breath. */
const analyzingTime = 1000
/** Milliseconds after which the summary of a ride closes itself if it has nothing to show. */
const emptySummaryTime = 8000

/** View model of the first screen after a ride. It shows "Analyzing Workout..." while the survey is being loaded. */
export class AnalyzingWorkoutViewModel {
  constructor(private readonly flow: PostWorkoutFlowViewModel) {}

  /** Opens the next screen after the analysis, or none. Does nothing if the rider has already left the analysis. */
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
    // In a group, the survey is loaded in the background and shown when the rider leaves.
    if (isGroupWorkout) return flow.quit()
    if (isFtpTest) return flow.goToPostFtpTestResult()
    const data = await survey
    if (isOver()) return
    if (data) flow.goToSurvey(data.surveyOptionStubs, data.survey)
    else flow.goToWorkoutComplete()
  }
}

export type StateIn<Step extends PostWorkoutState['step']> = Extract<PostWorkoutState, { step: Step }>

/** Creates the survey that is shown after a ride. An answer opens the summary, unless that has nothing to show. */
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

/** View model of the summary after a ride, which shows how the rider's levels in the training zones have changed. */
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

  /**
   * Stores the rider's new levels, and closes the summary after some seconds if it's empty. Returns a function that cancels the closing.
   */
  init(): () => void {
    const { isPlayground, services } = this.flow
    if (!isPlayground) void keepLevels(services, this.state.context, this.state)
    this.#stopGuard = this.flow.services.clock.after(emptySummaryTime, () => this.#guard())
    return this.#stopGuard
  }

  readonly goToWorkoutComplete = () => {
    this.#stopGuard()
    // Does nothing if the screens after the ride were closed while the member was looking at pages about the FTP.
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

/**
 * Stores the rider's new levels as this application estimates them. The ride's pages show them until the web service has computed its own.
 */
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

/** True if no FTP can be detected because the member's weight or date of birth is invalid. */
export function hasInvalidBioMetrics(check: PostWorkoutDetection | null): boolean {
  const reason = check?.detection ? undefined : check?.details?.reason
  return reason === AiFtpUnavailableReason.InvalidDateOfBirth || reason === AiFtpUnavailableReason.InvalidWeight
}
