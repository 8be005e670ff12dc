import { makeObservable, observableRef, runInAction } from 'mobx'
import type { MessageBus } from '../../core/bus/message-bus'
import { type Clock, systemClock } from '../../core/clock'
import type { TaggedLogger } from '../../core/logging/tagged-logger'
import { SimpleEmitter } from '../../core/simple-emitter'
import { trackedAction } from '../../core/tracked-action'
import { FtpTestWorkouts } from '../../domain/ftp'
import type { CyclingProgressionLevelService } from '../../domain/progression/levels'
import type { ProjectedLevel } from '../../domain/progression/zones'
import { type AiFtpDetectionReason, AiFtpModelVersion, type AiFtpUnavailableReason } from '../../enums/ai-ftp'
import type { MemberService } from '../../members/member-service'
import type { SyncRequests } from '../../members/sync-requests'
import { sampleChange, sampleLevels, sampleUnavailable } from './debug-data'
import type { AiFtpUnavailable, FtpDetection } from './detection'
import { type FtpChangeData, type FtpChangeType, ftpChange, isTwoPercentChange } from './ftp-change'
import type { AiFtpService, ReplacementWorkout } from './service'
import { createAiFtpStepViewModel, type StepViewModel } from './steps'

/** Where the member has asked for the detection. After a ride the application offers it. */
export type AiFtpFlowInitiator = 'post-workout' | 'calendar-card' | 'career' | 'forced-aiftp'

/** The FTP test that the detection stands in for. */
export interface FtpTestRef {
  workoutId: number
  name: string
  /** Null when it isn't planned. */
  activityId: string | null
}

const rampTest: FtpTestRef = { workoutId: FtpTestWorkouts.RampTest, name: 'Ramp Test', activityId: null }

interface RunOptions {
  /** The flow has ended. */
  onQuit?: () => void
  /** Why a detection was offered after a ride, and by which model. */
  reason?: AiFtpDetectionReason
  aiFtpModelVersion?: AiFtpModelVersion
  /** Those that the member saw after the ride. */
  postWorkoutProgressionLevels?: readonly ProjectedLevel[]
}

/** The same from the first step to the last. */
export interface AiFtpFlowContext extends RunOptions {
  readonly firstName: string
  /** From before the flow. */
  readonly currentFtp: number
  readonly ftpTest: FtpTestRef
  readonly initiator: AiFtpFlowInitiator
}

interface SuggestedFtp {
  ftp: FtpChangeData
  projectedProgressionLevels: readonly ProjectedLevel[]
}

/** What each step knows. */
export interface AiFtpSteps {
  checking_constraints: unknown
  before_reveal: unknown
  cannot_use_ai_ftp: AiFtpUnavailable
  /** After a ride the FTP is known already. */
  detecting_ai_ftp: { detection?: FtpDetection }
  reveal_ftp: SuggestedFtp
  rejection_survey: SuggestedFtp
  after_decision: {
    ftp: FtpChangeData
    accepted: boolean
    replacementWorkout: ReplacementWorkout | null
    progressionLevels: readonly ProjectedLevel[]
  }
  api_error: unknown
}

export type AiFtpStep = keyof AiFtpSteps
export type AiFtpState<Step extends AiFtpStep = AiFtpStep> = {
  [S in Step]: AiFtpSteps[S] & { readonly step: S; readonly context: AiFtpFlowContext }
}[Step]

export interface AiFtpWorkflowServices {
  readonly aiFtpService: AiFtpService
  readonly members: Pick<MemberService, 'current'>
  readonly levels: Pick<CyclingProgressionLevelService, 'load' | 'getValidProgressionLevels'>
  readonly sync: Pick<SyncRequests, 'syncFitnessThresholds' | 'syncProgressionLevels'>
  readonly messageBus: Pick<MessageBus, 'publish'>
  readonly log: Pick<TaggedLogger, 'log'>
  readonly clock?: Clock
}

/** Leads a member from the question whether their FTP can be detected to what follows from the new one. Each member has another. */
export class AiFtpWorkflow {
  state: AiFtpState | null = null
  /** Of the step on screen. Whoever has waited for something looks here first whether that's still wanted. */
  activeViewModel: StepViewModel | null = null
  /** Administrators have switched it on for this run. */
  isDebugging = false
  readonly closedEvents = new SimpleEmitter()
  readonly clock: Clock
  #isOver = false

  constructor(readonly services: AiFtpWorkflowServices) {
    this.clock = services.clock ?? systemClock
    makeObservable(this, { state: observableRef, activeViewModel: observableRef, isDebugging: observableRef })
  }

  get aiFtpService(): AiFtpService {
    return this.services.aiFtpService
  }

  get step(): AiFtpStep | 'idle' {
    return this.state?.step ?? 'idle'
  }

  get context(): AiFtpFlowContext | null {
    return this.state?.context ?? null
  }

  get ftpTest(): FtpTestRef | null {
    return this.context?.ftpTest ?? null
  }

  /** After a ride nobody rides a test. */
  get canTakeFtpTest(): boolean {
    return this.context?.initiator !== 'post-workout' && (this.activeViewModel?.canTakeFtpTest ?? false)
  }

  get canCloseFlow(): boolean {
    return this.activeViewModel?.canCloseFlow ?? false
  }

  // Ways in

  initAiFtpWorkflow(initiator: AiFtpFlowInitiator, ftpTest: FtpTestRef | null = null, onQuit?: () => void) {
    this.checkConstraints(this.createContext(initiator, ftpTest, { onQuit }))
  }

  initAiFtpWorkflowWithCheckBypass(initiator: AiFtpFlowInitiator) {
    this.readyForReveal(this.createContext(initiator))
  }

  /** With what the web service has found after a ride. */
  initPostWorkoutAiFtpWorkflow(
    initiator: AiFtpFlowInitiator,
    detection: FtpDetection,
    reason: AiFtpDetectionReason,
    postWorkoutProgressionLevels: readonly ProjectedLevel[],
    onQuit?: () => void,
  ) {
    const { ftp, projectedProgressionLevels, aiFtpDetectionModelVersion: aiFtpModelVersion } = detection
    const context = this.createContext(initiator, null, { onQuit, reason, postWorkoutProgressionLevels, aiFtpModelVersion })
    if (isTwoPercentChange(reason))
      this.revealFtp(ftpChange(context.currentFtp, ftp, aiFtpModelVersion), projectedProgressionLevels, context)
    else this.beginFakeDetection(detection, context)
  }

  createContext(initiator: AiFtpFlowInitiator, ftpTest: FtpTestRef | null = null, options: RunOptions = {}): AiFtpFlowContext {
    const { current: member } = this.services.members
    if (!member) {
      this.services.log.log('Attempted to use AI Ftp workflow without an active member.')
      throw new Error('Cannot use AI FTP without an active member')
    }
    const { firstName, ftp: currentFtp } = member
    this.track('AiFtpFlowInitiated', initiator)
    runInAction(() => (this.isDebugging = false))
    return { ...options, firstName, currentFtp, ftpTest: ftpTest ?? rampTest, initiator }
  }

  // Steps

  checkConstraints(context = this.assertInitialized()) {
    this.#enter({ step: 'checking_constraints', context })
  }

  readyForReveal(context = this.assertInitialized()) {
    this.#enter({ step: 'before_reveal', context })
  }

  cannotShowAiFtp(unavailable: AiFtpUnavailable, context = this.assertInitialized()) {
    this.#enter({ step: 'cannot_use_ai_ftp', ...unavailable, context })
  }

  beginDetection() {
    this.#enter({ step: 'detecting_ai_ftp', context: this.assertInitialized() })
  }

  /** The member sees what led to the FTP that is known already. */
  beginFakeDetection(detection: FtpDetection, context = this.assertInitialized()) {
    this.#enter({ step: 'detecting_ai_ftp', detection, context })
  }

  revealFtp(ftp: FtpChangeData, projectedProgressionLevels: readonly ProjectedLevel[], context = this.assertInitialized()) {
    this.#enter({ step: 'reveal_ftp', ftp, projectedProgressionLevels, context })
  }

  rejectionSurvey(ftp: FtpChangeData, projectedProgressionLevels: readonly ProjectedLevel[], context = this.assertInitialized()) {
    this.#enter({ step: 'rejection_survey', ftp, projectedProgressionLevels, context })
  }

  /** Only an increase changes the levels. Otherwise the member sees those that they have. */
  async decisionTaken(
    accepted: boolean,
    ftp: FtpChangeData,
    projected: readonly ProjectedLevel[],
    replacementWorkout: ReplacementWorkout | null,
  ): Promise<void> {
    const context = this.assertInitialized()
    const { state } = this
    const progressionLevels = accepted && ftp.changeType === 'increase' ? projected : await this.#presentLevels()
    if (this.state === state) this.#enter({ step: 'after_decision', ftp, accepted, replacementWorkout, progressionLevels, context })
  }

  apiError() {
    this.#enter({ step: 'api_error', context: this.assertInitialized() })
  }

  continueFromAfterDecision(accepted: boolean, changeType: FtpChangeType) {
    this.assertInitialized()
    if (accepted) this.fetchAccepted(changeType)
    this.quit()
  }

  /** What the web service has changed with the FTP. Nobody waits for it. */
  fetchAccepted(changeType: FtpChangeType) {
    if (this.#isOver) return
    void this.services.sync.syncFitnessThresholds()
    if (changeType === 'increase') void this.services.sync.syncProgressionLevels()
  }

  quit() {
    const onQuit = this.context?.onQuit
    this.track('AiFtpFlowClosed')
    this.#leave()
    this.closedEvents.emit()
    onQuit?.()
  }

  /** Its member has signed out. What is still on its way changes nothing any more. */
  dispose() {
    this.#isOver = true
    this.#leave()
  }

  /** False once its member has signed out. */
  get isOfPresentMember(): boolean {
    return !this.#isOver
  }

  assertInitialized(): AiFtpFlowContext {
    if (this.context) return this.context
    this.services.log.log('Attempted to use uninitialized AI Ftp workflow.')
    throw new Error('State not initialized')
  }

  #enter(state: AiFtpState) {
    if (this.#isOver) return
    runInAction(() => {
      this.activeViewModel?.dispose()
      this.state = state
      this.activeViewModel = createAiFtpStepViewModel(this, state)
    })
  }

  #leave() {
    runInAction(() => {
      this.activeViewModel?.dispose()
      this.state = null
      this.activeViewModel = null
    })
  }

  async #presentLevels(): Promise<ProjectedLevel[]> {
    const { levels } = this.services
    await levels.load()
    return levels
      .getValidProgressionLevels()
      .map(({ id, progressionLevel: level }) => ({ progressionId: id, previousDisplayLevel: level, displayFinalLevel: level }))
  }

  // The web service

  /** The detection, or why there's none. */
  async getAiFtpDetection(): Promise<[FtpDetection, null] | [null, string]> {
    const { ftpTest } = this.assertInitialized()
    const start = this.clock.now()
    try {
      const detection = await this.aiFtpService.getFtpDetection(ftpTest.activityId)
      if (!detection) {
        this.services.log.log('Fetched a null detection. Should not be possible.')
        throw new Error('Unknown error, detection should not be null')
      }
      this.track('AiFtpPerformance', this.clock.now() - start)
      return [detection, null]
    } catch (error) {
      return [null, error instanceof Error ? error.message : '']
    }
  }

  enableAutoAiFtp(): Promise<void> {
    return this.aiFtpService.enableAutoAiFtp()
  }

  disableAutoAiFtp(): Promise<void> {
    return this.aiFtpService.disableAutoAiFtp()
  }

  /** Puts something that the member did into the logs. */
  track(action: string, value?: unknown) {
    void this.services.messageBus.publish(trackedAction(action, value))
  }

  // For administrators

  toggleDebug() {
    this.assertInitialized()
    runInAction(() => (this.isDebugging = !this.isDebugging))
  }

  /** Shows a step with made-up data where it needs any. */
  admin_navigateTo(
    step: AiFtpStep,
    { reason, changeType = 'increase' }: { reason?: AiFtpUnavailableReason; changeType?: FtpChangeType } = {},
  ) {
    const { currentFtp } = this.assertInitialized()
    const { changed, fromOne } = sampleLevels
    const steps: Record<AiFtpStep, () => void> = {
      checking_constraints: () => this.checkConstraints(),
      before_reveal: () => this.readyForReveal(),
      cannot_use_ai_ftp: () => this.cannotShowAiFtp(sampleUnavailable(reason)),
      detecting_ai_ftp: () => this.beginDetection(),
      reveal_ftp: () => this.revealFtp(sampleChange(currentFtp, changeType), changeType === 'increase' ? changed : fromOne),
      rejection_survey: () => this.rejectionSurvey(ftpChange(currentFtp, currentFtp, AiFtpModelVersion.None), fromOne),
      after_decision: () => void this.decisionTaken(true, ftpChange(100, 200, AiFtpModelVersion.V1), changed, null),
      api_error: () => this.apiError(),
    }
    steps[step]()
  }
}
