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

/** State at the time when the ride ended. */
export interface PostWorkoutContext extends FinishedRide {
  /** The web service's classification of the ride. Null if it wasn't there when the steps began. */
  readonly classification: ClassificationRow | null
  readonly initialProgressionLevels: readonly ProgressionLevelSnapshot[]
  readonly isFtpTest: boolean
}

/** The survey for a ride: its outcome and the possible answers. */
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

/** What follows when a rider leaves a finished ride. */
export type LeaveResult = { kind: 'webPostWorkoutSurvey' | 'rideSummary' } | { kind: 'nativeSurvey'; survey: SurveyData }

/** The parts of the player that the steps after a ride call. */
export interface PlayerAfterRide {
  /** Resolves when the ride is stored on the disk. */
  whenStored(): Promise<unknown>
  toggleMinimalMode(mode: WindowDisplayMode): void
  /** Leaves the player and opens the ride's summary. */
  setNavigateToRideSummaryAsap(navigate: boolean, showBioMetricsModal: boolean): void
}

/** Services of the window that the steps after a ride use. */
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
    /** Fetches survey options for old rides, which administrators preview. */
    readonly surveyOptions: Pick<SurveyResponsesEndpoint, 'getOptions'>,
    readonly messageBus: Pick<MessageBus, 'publish'>,
    readonly log: TaggedLogger,
    readonly clock: Clock = systemClock,
  ) {}
}

/** Milliseconds that riders wait for their survey at most. */
const surveyBudget = 15_000
/** Milliseconds before the survey of a group ride is requested again. There's time, as its riders decide when to leave. */
const retryAfter = 5000

/**
 * Guides a rider through the steps after a ride, or to the web service's own survey. In a group workout the steps end before the survey:
 * it's loaded in the background and shown when the rider leaves.
 */
export class PostWorkoutFlowViewModel {
  /** The current step; null while none is shown. */
  state: PostWorkoutState | null = null
  /** The last survey that was loaded, even if it came too late for the survey step. */
  prefetchedNativeSurvey: SurveyData | null = null
  /** The rider's levels before the ride. Kept after the steps have ended. */
  levelsBeforeRide: readonly ProgressionLevelSnapshot[] = []
  readonly #surveyWait = new AbortController()
  #loadingSurvey: Promise<unknown> = Promise.resolve()

  constructor(
    readonly services: PostWorkoutServices,
    readonly ride: FinishedRide,
    /** The player that has shown the ride. It's missing in a preview, which stores nothing. */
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

  /** Starts the steps. Resolves when the first step is shown or the web service's survey is opened. */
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

  /** Loads the survey. Resolves to null when there's nothing to ask or loading takes too long. */
  loadSurveyData(): Promise<SurveyData | null> {
    const loading = this.#loadSurveyInTime()
    this.#loadingSurvey = loading
    return loading
  }

  /** Waits for the survey of a group ride, which the rider is shown on leaving. Other riders needn't wait. */
  async readyToLeave(): Promise<void> {
    if (this.leaveShowsPrefetchedSurvey) await this.#loadingSurvey
  }

  /** Ends the steps of a group ride. Returns what to show next. */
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

  /** Goes on after the player has shown the result of an FTP test. */
  goToPostFtpTestResult() {
    this.goToWorkoutComplete()
  }

  goToWorkoutComplete() {
    this.enter({ step: 'complete' })
  }

  quit() {
    this.state = null
  }

  /** Ends the steps and leaves the player. */
  leave(showBioMetricsModal = false) {
    this.player?.setNavigateToRideSummaryAsap(true, showBioMetricsModal)
    this.quit()
  }

  /** Marks the member's plan for adaptation, because this ride may have changed what suits them. */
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
