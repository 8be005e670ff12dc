import { action, makeObservable, observableRef } from 'mobx'
import type { SurveyResponsesEndpoint } from '../api/endpoints/surveys'
import type { MessageBus } from '../core/bus/message-bus'
import { MessageType } from '../core/bus/message-type'
import { awaitWithTimeout, type Clock, systemClock } from '../core/clock'
import type { TaggedLogger } from '../core/logging/tagged-logger'
import { trackedAction } from '../core/tracked-action'
import type { ClassificationRow } from '../db/tables/rides'
import { isFtpTestWorkout } from '../domain/ftp'
import type { CyclingProgressionLevelService, ProgressionLevelSnapshot } from '../domain/progression/levels'
import type { PostWorkoutProgressionLevelChangeService } from '../domain/progression/projected-changes'
import type { RideClassificationService, RideSurvey } from '../domain/rides/survey/classification'
import type { RideOutcome } from '../domain/rides/survey/ride-outcome'
import type { SurveyElementStub } from '../domain/rides/survey/survey-elements'
import type { WorkoutStore } from '../domain/workouts/stores'
import { MemberRole } from '../enums/member'
import type { ProgressionId } from '../enums/progression'
import type { WindowDisplayMode } from '../enums/windows'
import type { MemberService } from '../members/member-service'
import type { MemberSettingService } from '../members/member-settings'
import { MemberSettingKey } from '../members/setting-keys'
import { postWorkoutEligibility } from './eligibility'
import type { RideResult, RideResults } from './ride-result'
import type { SurveyServices } from './survey'
import { previewSurvey } from './survey-preview'

/** The ride that has just ended in the player. */
export interface FinishedRide {
  readonly rideGuid: string | null
  readonly workoutId: number | null
  /** The zone that the workout trains. */
  readonly progressionId: ProgressionId | null
  readonly ftp: number
  /** The rider's FTP before the ride. */
  readonly originalFtp: number
  readonly isIntroRide: boolean
  readonly isGroupWorkout: boolean
}

/** What was known about the ride and its rider when the ride ended. */
export interface PostWorkoutContext extends FinishedRide {
  /** How the web service judges the ride, such as passed or failed. Null if it hadn't done so when the ride ended. */
  readonly classification: ClassificationRow | null
  readonly initialProgressionLevels: readonly ProgressionLevelSnapshot[]
  readonly isFtpTest: boolean
}

/** The survey about a ride: whether the ride was passed, and the answers to choose from. */
export interface SurveyData {
  survey: RideOutcome
  surveyOptionStubs: SurveyElementStub[]
}

export type PostWorkoutStep =
  | { readonly step: 'analyzing_workout' }
  | { readonly step: 'survey'; readonly surveyElementProjectionStubs: SurveyElementStub[]; readonly surveyType: RideOutcome }
  | ({ readonly step: 'summary' } & RideResult)
  | { readonly step: 'complete' }

export type PostWorkoutState = PostWorkoutStep & { readonly context: PostWorkoutContext }

/** The screen that follows when a rider leaves a finished ride. */
export type LeaveResult = { kind: 'webPostWorkoutSurvey' | 'rideSummary' } | { kind: 'nativeSurvey'; survey: SurveyData }

/** The methods of the player that the screens after a ride call. */
export interface PlayerAfterRide {
  /** Resolves when the ride is stored on the disk. */
  whenStored(): Promise<unknown>
  toggleMinimalMode(mode: WindowDisplayMode): void
  /** Leaves the player and opens the ride's summary. */
  setNavigateToRideSummaryAsap(navigate: boolean, showBioMetricsModal: boolean): void
}

/** Services that the screens after a ride use: analysis, survey and summary. */
export class PostWorkoutServices {
  constructor(
    readonly members: Pick<MemberService, 'current'>,
    readonly settings: Pick<MemberSettingService, 'value' | 'addOrUpdate'>,
    readonly sync: SurveyServices['sync'],
    readonly classifications: Pick<
      RideClassificationService,
      'getClassification' | 'getSurveyForWorkout' | 'getSurveyElementStubsForWorkout'
    >,
    readonly responses: SurveyServices['responses'],
    readonly results: Pick<RideResults, 'resultOf'>,
    readonly levels: Pick<CyclingProgressionLevelService, 'load' | 'getValidProgressionLevels'>,
    readonly levelChanges: Pick<PostWorkoutProgressionLevelChangeService, 'setProjectedProgressionChanges'>,
    readonly workouts: Pick<WorkoutStore, 'get'>,
    /** Fetches the answers to choose from in the survey about an old ride, which administrators can preview. */
    readonly surveyOptions: Pick<SurveyResponsesEndpoint, 'getOptions'>,
    readonly messageBus: Pick<MessageBus, 'publish'>,
    readonly log: TaggedLogger,
    readonly clock: Clock = systemClock,
  ) {}
}

/** Longest time in milliseconds that riders wait for the survey after their ride. */
const surveyBudget = 15_000
/**
 * Milliseconds before the survey after a group ride is requested a second time, if the first request has brought none. There's time for
 * that, as the survey is shown only when the rider leaves the group.
 */
const retryAfter = 5000

/**
 * Guides a rider through the screens after a ride (analysis, survey and summary), or opens the web service's own survey. After a group ride
 * only the analysis is shown at once. The survey is loaded in the background, and shown when the rider leaves.
 */
export class PostWorkoutFlowViewModel {
  /** The open one of the screens after a ride, with its data. Null while none is open. */
  state: PostWorkoutState | null = null
  /** The survey that was loaded last, even if it came too late to be shown right after the ride. */
  prefetchedNativeSurvey: SurveyData | null = null
  /** The rider's level in each training zone before the ride. Kept after the last screen has closed. */
  levelsBeforeRide: readonly ProgressionLevelSnapshot[] = []
  readonly #surveyWait = new AbortController()
  #loadingSurvey: Promise<unknown> = Promise.resolve()

  constructor(
    readonly services: PostWorkoutServices,
    readonly ride: FinishedRide,
    /** The player that has shown the ride. Missing when an administrator previews the screens after a ride, which stores nothing. */
    readonly player?: PlayerAfterRide,
  ) {
    makeObservable<this, 'enter'>(this, {
      state: observableRef,
      prefetchedNativeSurvey: observableRef,
      enter: action,
      quit: action,
      setPrefetchedNativeSurvey: action,
    })
  }

  get isPlayground(): boolean {
    return !this.player
  }

  get step() {
    return this.state?.step ?? null
  }

  get context(): PostWorkoutContext | null {
    return this.state?.context ?? null
  }

  get hasAiSimulationRole(): boolean {
    return this.services.members.current?.hasRole(MemberRole.AiSimulation) ?? false
  }

  get webPostWorkoutSurveyEligibilityInputs() {
    const { members, workouts } = this.services
    const { rideGuid, workoutId, isIntroRide, isGroupWorkout } = this.ride
    const workout = workoutId === null ? null : workouts.get(workoutId)
    return { ...postWorkoutEligibility({ member: members.current, workoutId, rideGuid, workout, isIntroRide }), isGroupWorkout }
  }

  get isEligibleForWebPostWorkoutSurvey(): boolean {
    return this.webPostWorkoutSurveyEligibilityInputs.isEligible
  }

  get leaveShowsPrefetchedSurvey(): boolean {
    return this.ride.isGroupWorkout && !this.isEligibleForWebPostWorkoutSurvey
  }

  get shouldRouteToWebPostWorkoutSurveyOnComplete(): boolean {
    return !this.ride.isGroupWorkout && this.isEligibleForWebPostWorkoutSurvey
  }

  /** Opens the first screen after the ride, or the web service's own survey. Resolves when it's open. */
  async initPostWorkoutFlow(): Promise<void> {
    const { classifications, levels } = this.services
    const { ride } = this
    const [classification] = await Promise.all([classifications.getClassification(ride.rideGuid), levels.load()])
    const initialProgressionLevels = levels.getValidProgressionLevels().map((level) => level.getSnapshot())
    this.levelsBeforeRide = initialProgressionLevels
    if (this.shouldRouteToWebPostWorkoutSurveyOnComplete) return this.dispatchWebPostWorkoutSurvey()
    this.analyzingWorkout({ ...ride, classification, initialProgressionLevels, isFtpTest: isFtpTestWorkout(ride.workoutId) })
  }

  dispatchWebPostWorkoutSurvey() {
    if (!this.isEligibleForWebPostWorkoutSurvey) return
    const { rideGuid: workoutRecordGuid, workoutId } = this.ride
    const payload = { name: 'ShowPostWorkoutSurvey', params: { workoutRecordGuid, workoutId } }
    void this.services.messageBus.publish({ type: MessageType.SignalRMessage, payload })
    this.player?.setNavigateToRideSummaryAsap(true, false)
  }

  /** Loads the survey about the ride. Resolves to null when there's nothing to ask or loading takes too long. */
  loadSurveyData(): Promise<SurveyData | null> {
    const loading = this.#loadSurveyInTime()
    this.#loadingSurvey = loading
    return loading
  }

  /** Resolves when a rider may leave the finished ride. After a group ride, this waits for the survey, which is shown next. */
  async readyToLeave(): Promise<void> {
    if (this.leaveShowsPrefetchedSurvey) await this.#loadingSurvey
  }

  /** Closes the screens after a ride when the rider leaves it. Returns which screen to show next. */
  leaveCompletedRide(): LeaveResult {
    this.#surveyWait.abort()
    this.quit()
    this.services.log.logWithoutIndexing(`PostWorkout: leave seam ${JSON.stringify(this.webPostWorkoutSurveyEligibilityInputs)}`)
    if (this.isEligibleForWebPostWorkoutSurvey) {
      this.dispatchWebPostWorkoutSurvey()
      return { kind: 'webPostWorkoutSurvey' }
    }
    const survey = this.leaveShowsPrefetchedSurvey ? this.prefetchedNativeSurvey : null
    if (!survey) return { kind: 'rideSummary' }
    void this.services.messageBus.publish(trackedAction('PostRideSurveyShow', survey.survey))
    return { kind: 'nativeSurvey', survey }
  }

  analyzingWorkout(context: PostWorkoutContext) {
    this.enter({ step: 'analyzing_workout' }, context)
  }

  goToSurvey(surveyElementProjectionStubs: SurveyElementStub[], surveyType: RideOutcome) {
    this.enter({ step: 'survey', surveyElementProjectionStubs, surveyType })
  }

  goToSummary(result: RideResult) {
    this.enter({ step: 'summary', ...result })
  }

  /** Opens the last screen after an FTP test, whose result the player has already shown. */
  goToPostFtpTestResult() {
    this.goToWorkoutComplete()
  }

  goToWorkoutComplete() {
    this.enter({ step: 'complete' })
  }

  quit() {
    this.state = null
  }

  /** Closes the screens after a ride and leaves the player. */
  leave(showBioMetricsModal = false) {
    this.player?.setNavigateToRideSummaryAsap(true, showBioMetricsModal)
    this.quit()
  }

  /** Stores that the member's training plan should be adapted, because this ride may have changed which workouts suit them. */
  async markPlanForAdaptation(): Promise<void> {
    const { settings, log } = this.services
    if (this.isPlayground) return
    try {
      await settings.addOrUpdate(MemberSettingKey.NeedsAdaptation, true)
    } catch (error) {
      log.logWithIndexing(`PostWorkout: Could not mark the plan for adaptation. rideGuid=${this.ride.rideGuid}`, error)
    }
  }

  setPrefetchedNativeSurvey(survey: SurveyData) {
    this.prefetchedNativeSurvey = survey
  }

  dispose() {
    this.#surveyWait.abort()
  }

  private enter(step: PostWorkoutStep, context = this.context) {
    if (!context) throw new Error('State not initialized')
    this.state = { ...step, context }
  }

  async #loadSurveyInTime(): Promise<SurveyData | null> {
    const { classifications, surveyOptions, log } = this.services
    if (this.isPlayground) return surveyDataOf(await previewSurvey(classifications, surveyOptions, this.ride.rideGuid, log))
    const attempt = this.#loadSurvey()
    if (this.leaveShowsPrefetchedSurvey) void this.#retryAfterMiss(attempt)
    if (await awaitWithTimeout(attempt, surveyBudget, this.services.clock)) return attempt
    this.#log('Survey resolution timed out.')
    return null
  }

  async #loadSurvey(): Promise<SurveyData | null> {
    const { rideGuid } = this.ride
    try {
      const found = await this.services.classifications.getSurveyForWorkout(rideGuid, this.#surveyWait.signal)
      if (!found) {
        this.#log('RPE options not found. No survey data to show.')
        return null
      }
      const data = surveyDataOf(found)
      this.#log('Fetching RPE Options.', `, surveyType=${data.survey}, elementStubs=${data.surveyOptionStubs.length}`)
      this.setPrefetchedNativeSurvey(data)
      return data
    } catch (error) {
      this.services.log.logWithIndexing(`PostWorkout: Error resolving survey data. rideGuid=${rideGuid}`, error)
      return null
    }
  }

  async #retryAfterMiss(attempt: Promise<SurveyData | null>) {
    const { signal } = this.#surveyWait
    if ((await attempt) || signal.aborted) return
    await new Promise<void>((resolve) => this.services.clock.after(retryAfter, resolve))
    if (signal.aborted) return
    this.#log('Retrying survey data.')
    await this.#loadSurvey()
  }

  #log(what: string, details = '') {
    this.services.log.logWithoutIndexing(`PostWorkout: ${what} rideGuid=${this.ride.rideGuid}${details}`)
  }
}

const surveyDataOf = ({ surveyType: survey, surveyElementStubs: surveyOptionStubs }: RideSurvey): SurveyData => ({
  survey,
  surveyOptionStubs,
})
