import { makeObservable, observable, runInAction } from 'mobx'
import type { ProjectedLevel } from '../../domain/progression/zones'
import type { FtpChangeData, FtpChangeType } from './ftp-change'
import type { ReplacementWorkout } from './service'
import type { AiFtpState, AiFtpStep, AiFtpWorkflow } from './workflow'

let stepsEntered = 0

/** Base class for the view model of a step. It's disposed when the next step begins. */
export abstract class AiFtpStepViewModel<Step extends AiFtpStep> {
  /** React key, new for each entered step, so that the same step with other data is mounted anew. */
  readonly key = ++stepsEntered
  /** Whether the member may ride an FTP test instead. */
  readonly canTakeFtpTest: boolean = false
  protected readonly isClosable: boolean = true
  /** The request that the member is waiting for. */
  status: 'idle' | 'loading' | 'accepting' | 'rejecting' = 'idle'
  /** The last decision couldn't be sent to the web service. */
  hasFailed = false

  constructor(
    readonly orchestrator: AiFtpWorkflow,
    readonly state: AiFtpState<Step>,
  ) {
    makeObservable(this, { status: observable, hasFailed: observable })
  }

  get isLoading(): boolean {
    return this.status !== 'idle'
  }

  /** A step that has failed can always be closed. */
  get canCloseFlow(): boolean {
    return this.isClosable || this.hasFailed
  }

  get isDebugging(): boolean {
    return this.orchestrator.isDebugging
  }

  /** Cleans up when the member leaves the step. */
  dispose() {}

  /** Whether the step is still on screen. Check it before using a late answer. */
  protected get isShown(): boolean {
    return this.orchestrator.activeViewModel === (this as unknown)
  }

  protected wait(status: AiFtpStepViewModel<Step>['status'] = 'loading') {
    runInAction(() => Object.assign(this, { status, hasFailed: false }))
  }

  /** Sends a decision, one at a time. After a failure the member can try again. */
  protected async decide(status: 'accepting' | 'rejecting', decision: () => Promise<void>): Promise<void> {
    if (this.isLoading) return
    this.wait(status)
    let hasFailed = false
    try {
      await decision()
    } catch (error) {
      hasFailed = true
      this.orchestrator.services.log.log(`The step ${this.state.step} has failed while ${status}`, error)
    }
    runInAction(() => Object.assign(this, { status: 'idle', hasFailed }))
  }

  /**
   * Ends the step once the web service has accepted the FTP. A planned test is replaced even if the member has closed the flow, and a
   * failure to do so doesn't make the decision fail.
   */
  protected async finishAccepting(ftp: FtpChangeData, levels: readonly ProjectedLevel[]): Promise<void> {
    const { orchestrator } = this
    if (!orchestrator.isOfPresentMember) return
    const replacement = await this.replaceTest(ftp.suggested, true, ftp.changeType).catch((error) => {
      orchestrator.services.log.log('The FTP was accepted, but no workout takes the place of its test', error)
      return null
    })
    if (this.isShown) await orchestrator.decisionTaken(true, ftp, levels, replacement)
    else orchestrator.fetchAccepted(ftp.changeType)
  }

  protected async finishRejecting(ftp: FtpChangeData, levels: readonly ProjectedLevel[]): Promise<void> {
    const replacement = await this.replaceTest(ftp.suggested, false, ftp.changeType)
    if (this.isShown) await this.orchestrator.decisionTaken(false, ftp, levels, replacement)
  }

  protected replaceTest(ftp: number, accepted: boolean, changeType: FtpChangeType): Promise<ReplacementWorkout | null> {
    const { ftpTest, initiator } = this.state.context
    return this.orchestrator.aiFtpService.getReplacementWorkout({
      plannedActivityId: ftpTest.activityId,
      ftp,
      accepted,
      wasIncrease: changeType === 'increase',
      fromPostWorkout: initiator === 'post-workout',
    })
  }
}
