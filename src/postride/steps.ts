import { describeError } from '../core/logging/errors'
import { AiFtpUnavailableReason } from '../enums/ai-ftp'
import { WindowDisplayMode } from '../enums/windows'
import type { PostWorkoutDetection } from './ai-ftp/detection'
import type { PostWorkoutContext, PostWorkoutFlowViewModel, PostWorkoutServices, PostWorkoutState } from './flow'
import { buildProjectedProgressionChanges, type RideResult } from './ride-result'
import { PostWorkoutSurvey } from './survey'

/** In milliseconds. Riders see that their ride is taken care of, and catch their breath. */
const analyzingTime = 1000
/** In milliseconds. Nobody is left in front of a summary that says nothing. */
const emptySummaryTime = 8000

/** The moment after a ride, in which its survey is fetched. */
export class AnalyzingWorkoutViewModel {
  constructor(private readonly flow: PostWorkoutFlowViewModel) {}

  /** Leads to the next step, or out of the steps. Unless somebody else has done so meanwhile. */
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
    // The survey goes on loading, for the moment in which the rider leaves the group.
    if (isGroupWorkout) return flow.quit()
    if (isFtpTest) return flow.goToPostFtpTestResult()
    const data = await survey
    if (isOver()) return
    if (data) flow.goToSurvey(data.surveyOptionStubs, data.survey)
    else flow.goToWorkoutComplete()
  }
}

export type StateIn<Step extends PostWorkoutState['step']> = Extract<PostWorkoutState, { step: Step }>

/** The survey of the flow's step. It leads to a summary, if there's anything to sum up. */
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

/** What the ride has brought its rider. */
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

  /** Keeps the levels, and watches over a summary that has nothing to show. Answers a function that ends the watch. */
  init(): () => void {
    const { isPlayground, services } = this.flow
    if (!isPlayground) void keepLevels(services, this.state.context, this.state)
    this.#stopGuard = this.flow.services.clock.after(emptySummaryTime, () => this.#guard())
    return this.#stopGuard
  }

  readonly goToWorkoutComplete = () => {
    this.#stopGuard()
    // The way may have led over pages about the FTP, below which the steps have ended.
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

/** The ride's pages show them until the web service has reckoned its own. */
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

/** Without a right weight and date of birth no FTP can be detected. */
export function hasInvalidBioMetrics(check: PostWorkoutDetection | null): boolean {
  const reason = check?.detection ? undefined : check?.details?.reason
  return reason === AiFtpUnavailableReason.InvalidDateOfBirth || reason === AiFtpUnavailableReason.InvalidWeight
}
