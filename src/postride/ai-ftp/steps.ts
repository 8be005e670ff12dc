import { makeObservable, observable, observableRef, runInAction } from 'mobx'
import { FtpChangeSource } from '../../domain/ftp'
import type { ProjectedLevel } from '../../domain/progression/zones'
import { AiFtpDetectionReason, AiFtpModelVersion, AiFtpUnavailableReason } from '../../enums/ai-ftp'
import { sampleLevels } from './debug-data'
import type { FtpDetection } from './detection'
import { type FtpChangeData, type FtpChangeType, ftpChange, isTwoPercentChange } from './ftp-change'
import type { ReplacementWorkout } from './service'
import { AiFtpStepViewModel } from './step'
import type { AiFtpState, AiFtpStep, AiFtpWorkflow } from './workflow'

export class AiFtpConstraintCheckViewModel extends AiFtpStepViewModel<'checking_constraints'> {
  protected override readonly isClosable = false

  /** Checks whether an FTP can be detected and opens the next screen. In debug mode, administrators open it by hand. */
  async runCheck(): Promise<void> {
    this.wait()
    const { aiFtpService } = this.orchestrator
    const eligibility = await aiFtpService.canUseAiFtp(this.state.context.ftpTest.activityId)
    if (!this.isShown) return
    if (!eligibility.can) this.orchestrator.cannotShowAiFtp(eligibility)
    else if (!this.isDebugging) this.readyForReveal()
  }

  readyForReveal() {
    this.orchestrator.readyForReveal()
  }
}

export class AiFtpBeforeRevealViewModel extends AiFtpStepViewModel<'before_reveal'> {
  override readonly canTakeFtpTest = true

  beginDetection() {
    this.wait()
    this.orchestrator.track('AiFtpBeginDetection')
    this.orchestrator.beginDetection()
  }

  admin_reveal(changeType: FtpChangeType) {
    this.#pretend(() => this.orchestrator.admin_navigateTo('reveal_ftp', { changeType }))
  }

  admin_cannotUse() {
    this.#pretend(() => this.orchestrator.admin_navigateTo('cannot_use_ai_ftp'))
  }

  admin_api_error() {
    this.#pretend(() => this.orchestrator.admin_navigateTo('api_error'))
  }

  #pretend(answer: () => void) {
    this.wait()
    this.orchestrator.clock.after(1000, () => this.isShown && answer())
  }
}

/** Milliseconds for which each of the four lines about the progress of the detection is shown. A faster result has to wait for them. */
const lineDuration = 1200
const lines = [1, 2, 3, 4]

export class AiFtpDetectingViewModel extends AiFtpStepViewModel<'detecting_ai_ftp'> {
  /** Number of progress lines with a tick. The last one also waits for the web service's answer. */
  linesDone = 0
  detection: FtpDetection | null = null
  #stopLines = () => {}

  constructor(...given: ConstructorParameters<typeof AiFtpStepViewModel<'detecting_ai_ftp'>>) {
    super(...given)
    makeObservable(this, { linesDone: observable, detection: observableRef })
    this.wait()
  }

  get ftp(): FtpChangeData | null {
    const { detection } = this
    return detection && ftpChange(this.state.context.currentFtp, detection.ftp, detection.aiFtpDetectionModelVersion)
  }

  async tryReveal(): Promise<void> {
    const { orchestrator, state } = this
    const linesRead = this.#showLines()
    const [detection, error] = state.detection ? [state.detection, null] : await orchestrator.getAiFtpDetection()
    if (!(await linesRead) || !this.isShown) return
    if (!detection) {
      orchestrator.track('AiFtpApiError', error || 'Unknown error')
      orchestrator.apiError()
      return
    }
    runInAction(() => Object.assign(this, { status: 'idle', detection }))
    if (!this.isDebugging) this.revealFtp()
  }

  revealFtp() {
    if (!this.ftp || !this.detection) throw new Error('Need to have fetched Ftp before proceeding.')
    this.orchestrator.revealFtp(this.ftp, this.detection.projectedProgressionLevels)
  }

  /** Adds a tick to one progress line after another. Resolves to false if the screen was left before the last. */
  #showLines(): Promise<boolean> {
    this.#stopLines()
    return new Promise((resolve) => {
      const timers = lines.map((line) =>
        this.orchestrator.clock.after(line * lineDuration, () => {
          runInAction(() => (this.linesDone = line))
          if (line === lines.length) resolve(true)
        }),
      )
      this.#stopLines = () => {
        for (const stop of timers) stop()
        resolve(false)
      }
    })
  }

  override dispose() {
    this.#stopLines()
  }

  admin_restartFetch(): Promise<void> {
    this.#stopLines()
    runInAction(() => Object.assign(this, { linesDone: 0, detection: null, status: 'loading' }))
    return this.tryReveal()
  }
}

const pageKeys: Partial<Record<AiFtpUnavailableReason, string>> = {
  [AiFtpUnavailableReason.InvalidDateOfBirth]: 'cannot-use-invalid-dob',
  [AiFtpUnavailableReason.InvalidWeight]: 'cannot-use-invalid-weight',
  [AiFtpUnavailableReason.InsufficientData]: 'cannot-use-insufficient-data',
  [AiFtpUnavailableReason.FtpChangedTooRecently]: 'cannot-use-recently-changed',
  [AiFtpUnavailableReason.FtpDetectionViewedTooRecently]: 'cannot-use-recently-viewed',
}

export class AiFtpCannotUseViewModel extends AiFtpStepViewModel<'cannot_use_ai_ftp'> {
  onViewLoaded() {
    this.#track(pageKeys[this.state.reason])
  }

  /**
   * Handles the main button of the page that says why no FTP can be detected now. Depending on the reason, the button accepts the FTP that
   * was detected last, checks again whether one can be detected, or closes the page.
   */
  async mainAction(): Promise<void> {
    const { InvalidDateOfBirth, InvalidWeight } = AiFtpUnavailableReason
    const { orchestrator } = this
    const { reason, context } = this.state
    const seen = this.#seenDetection
    if (seen) {
      this.#track('cannot-use-recently-viewed-accepted')
      const change = ftpChange(context.currentFtp, seen.ftp, seen.aiFtpDetectionModelVersion)
      await this.decide('accepting', async () => {
        await orchestrator.aiFtpService.acceptFtp(FtpChangeSource.AcceptedAiDetection)
        await this.finishAccepting(change, seen.projectedProgressionLevels)
      })
    } else if (reason === InvalidDateOfBirth || reason === InvalidWeight) orchestrator.checkConstraints()
    else orchestrator.quit()
  }

  /** Keeps the present FTP. */
  async secondaryAction(): Promise<void> {
    if (!this.#seenDetection) return this.orchestrator.quit()
    const { currentFtp } = this.state.context
    await this.decide('rejecting', async () => {
      await this.finishRejecting(ftpChange(currentFtp, currentFtp, AiFtpModelVersion.None), [])
      this.#track('cannot-use-recently-viewed-rejected')
    })
  }

  get #seenDetection(): FtpDetection | undefined {
    const { reason, additionalData } = this.state
    return reason === AiFtpUnavailableReason.FtpDetectionViewedTooRecently ? additionalData?.detection : undefined
  }

  #track(page?: string) {
    if (page) this.orchestrator.track('AiFtpCannotUse', page)
  }

  admin_setReason(reason: AiFtpUnavailableReason) {
    this.orchestrator.admin_navigateTo('cannot_use_ai_ftp', { reason })
  }
}

export class AiFtpRevealViewModel extends AiFtpStepViewModel<'reveal_ftp'> {
  override readonly canTakeFtpTest = true
  ftp: FtpChangeData
  reason: AiFtpDetectionReason | undefined
  postWorkoutProgressionLevels: readonly ProjectedLevel[] | undefined

  constructor(...given: ConstructorParameters<typeof AiFtpStepViewModel<'reveal_ftp'>>) {
    super(...given)
    const { ftp, context } = this.state
    this.ftp = ftp
    this.reason = context.reason
    this.postWorkoutProgressionLevels = context.postWorkoutProgressionLevels
    makeObservable(this, { ftp: observableRef, reason: observable, postWorkoutProgressionLevels: observableRef })
  }

  get aiFtpModelVersion(): AiFtpModelVersion | undefined {
    return this.state.context.aiFtpModelVersion
  }

  /**
   * Whether the new FTP is only an adjustment by 2 %. The web service isn't told that the member has seen it, and refusing it needs no
   * reason.
   */
  get isExcludedViewedFtpReason(): boolean {
    return isTwoPercentChange(this.reason)
  }

  async markFtpAsViewed(): Promise<void> {
    const { aiFtpService, services } = this.orchestrator
    if (this.isExcludedViewedFtpReason) return this.#trackAdjustment('Viewed')
    await aiFtpService
      .markFtpViewed(this.ftp.suggested, FtpChangeSource.AcceptedAiDetection)
      .catch((error) => services.log.log('The web service has not heard that the member saw their FTP', error))
  }

  acceptFtp(): Promise<void> {
    const { aiFtpService } = this.orchestrator
    const { ftp } = this
    return this.decide('accepting', async () => {
      if (this.isExcludedViewedFtpReason) {
        this.#trackAdjustment('Accepted')
        await aiFtpService.acceptUnviewedFtp(ftp.suggested, this.#source)
      } else await aiFtpService.acceptFtp(this.#source)
      this.orchestrator.track('AiFtpRevealAcceptDetection')
      await this.finishAccepting(ftp, this.state.projectedProgressionLevels)
    })
  }

  async rejectFtp(): Promise<void> {
    const { ftp, orchestrator } = this
    const { projectedProgressionLevels } = this.state
    if (this.isExcludedViewedFtpReason) {
      this.#trackAdjustment('Rejected')
      await this.decide('rejecting', () => this.finishRejecting(ftp, projectedProgressionLevels))
    } else {
      orchestrator.track('AiFtpRevealRejectDetection')
      orchestrator.rejectionSurvey(ftp, projectedProgressionLevels)
    }
  }

  get #source(): FtpChangeSource {
    const { MaxedOutProgressionLevels } = AiFtpDetectionReason
    if (this.isExcludedViewedFtpReason) {
      if (this.ftp.changeType === 'increase') return FtpChangeSource.SpecialtyIncrease
      return this.aiFtpModelVersion === AiFtpModelVersion.V2 ? FtpChangeSource.AiFtpV2Adjustment : FtpChangeSource.FailedWorkoutDecrease
    }
    if (this.state.context.initiator !== 'post-workout') return FtpChangeSource.AcceptedAiDetection
    return this.reason === MaxedOutProgressionLevels ? FtpChangeSource.AcceptedEarlyAiDetection : FtpChangeSource.AcceptedAutoAiDetection
  }

  #trackAdjustment(what: 'Viewed' | 'Accepted' | 'Rejected') {
    const isFailure = this.reason === AiFtpDetectionReason.UnexpectedWorkoutFailure
    this.orchestrator.track(`AiFtp${what}TwoPercent${isFailure ? 'Decrease' : 'SpecialtyIncrease'}`)
  }

  admin_it_was_time() {
    const { currentFtp } = this.state.context
    this.#pretend(AiFtpDetectionReason.ItWasTime, currentFtp + Math.floor(Math.random() * (Math.ceil(currentFtp / 2) + 1)), 'increase')
  }

  admin_2_percent_increase(isFirst = true) {
    const { SpecialtyPhaseMaxedOutProgressionLevels } = AiFtpDetectionReason
    this.#pretend(SpecialtyPhaseMaxedOutProgressionLevels, Math.round(this.state.context.currentFtp * 1.02), 'increase')
    runInAction(() => (this.postWorkoutProgressionLevels = isFirst ? sampleLevels.nearTheTop : sampleLevels.othersNearTheTop))
  }

  admin_2_percent_decrease() {
    this.#pretend(AiFtpDetectionReason.UnexpectedWorkoutFailure, Math.round(this.state.context.currentFtp * 0.98), 'decrease')
  }

  #pretend(reason: AiFtpDetectionReason, suggested: number, changeType: FtpChangeType) {
    runInAction(() => Object.assign(this, { reason, ftp: { ...this.ftp, suggested, changeType } }))
  }
}

/** Answers to the question why a member refuses a detected FTP. */
export enum AiFtpRejectionAnswer {
  AiFtpTooHigh = 0,
  AiFtpTooLow = 1,
  Curious = 2,
  Other = 3,
  TooCloseToCurrent = 4,
}

const answerTexts: Record<AiFtpRejectionAnswer, string> = {
  [AiFtpRejectionAnswer.AiFtpTooHigh]: 'AI FTP Too High',
  [AiFtpRejectionAnswer.AiFtpTooLow]: 'AI FTP Too Low',
  [AiFtpRejectionAnswer.Curious]: 'Curious',
  [AiFtpRejectionAnswer.TooCloseToCurrent]: 'AI FTP Too Close',
  [AiFtpRejectionAnswer.Other]: 'Other',
}

export class AiFtpRejectionSurveyViewModel extends AiFtpStepViewModel<'rejection_survey'> {
  protected override readonly isClosable = false

  /** Whether the application has started the detection of the FTP, not the member. The reason "Curious" isn't offered then. */
  get isAutoAiFtpFlow(): boolean {
    return ['forced-aiftp', 'post-workout'].includes(this.state.context.initiator)
  }

  /** Keeps the old FTP and sends the member's reason. `answer` is missing if the member has skipped the question. */
  continue(answer?: AiFtpRejectionAnswer, text = ''): Promise<void> {
    const { orchestrator } = this
    const { ftp, projectedProgressionLevels } = this.state
    return this.decide('rejecting', async () => {
      await this.finishRejecting(ftp, projectedProgressionLevels)
      if (answer !== undefined) {
        const detail = answer === AiFtpRejectionAnswer.Other ? ` - ${text || 'None'}` : ''
        orchestrator.track('AiFtpRejectionSurvey', answerTexts[answer] + detail)
      }
      orchestrator.track('AiFtpRevealRejectDetection')
    })
  }
}

export class AiFtpResultViewModel extends AiFtpStepViewModel<'after_decision'> {
  protected override readonly isClosable = false

  get hasIncreasedFtp(): boolean {
    return this.state.accepted && this.state.ftp.changeType === 'increase'
  }

  continue() {
    this.orchestrator.continueFromAfterDecision(this.state.accepted, this.state.ftp.changeType)
  }

  admin_debugChange(change: FtpChangeData, accepted = true): Promise<void> {
    return this.orchestrator.decisionTaken(accepted, change, sampleLevels.changed, null)
  }

  admin_toggle_HasReplacementWorkout(workout: ReplacementWorkout | null): Promise<void> {
    return this.orchestrator.decisionTaken(true, this.state.ftp, sampleLevels.changed, workout)
  }
}

export class AiFtpApiErrorViewModel extends AiFtpStepViewModel<'api_error'> {
  onTryAgain() {
    this.wait()
    this.orchestrator.beginDetection()
  }
}

const viewModels = {
  checking_constraints: AiFtpConstraintCheckViewModel,
  before_reveal: AiFtpBeforeRevealViewModel,
  cannot_use_ai_ftp: AiFtpCannotUseViewModel,
  detecting_ai_ftp: AiFtpDetectingViewModel,
  reveal_ftp: AiFtpRevealViewModel,
  rejection_survey: AiFtpRejectionSurveyViewModel,
  after_decision: AiFtpResultViewModel,
  api_error: AiFtpApiErrorViewModel,
}

export type StepViewModel = { [Step in AiFtpStep]: InstanceType<(typeof viewModels)[Step]> }[AiFtpStep]

export function createAiFtpStepViewModel(workflow: AiFtpWorkflow, state: AiFtpState): StepViewModel {
  const ViewModel = viewModels[state.step] as new (workflow: AiFtpWorkflow, state: AiFtpState) => StepViewModel
  return new ViewModel(workflow, state)
}
