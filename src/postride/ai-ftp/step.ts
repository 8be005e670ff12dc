import { makeObservable, observable, runInAction } from 'mobx'
import type { ProjectedLevel } from '../../domain/progression/zones'
import type { FtpChangeData, FtpChangeType } from './ftp-change'
import type { ReplacementWorkout } from './service'
import type { AiFtpState, AiFtpStep, AiFtpWorkflow } from './workflow'

let stepsEntered = 0

/**
 * Base class for the view models of the screens that lead a member through the detection of their FTP. Each is disposed when the next
 * screen opens.
 */
export abstract class AiFtpStepViewModel<Step extends AiFtpStep> {
  /** React key of the screen. It's new each time, so that the same screen with other data is mounted anew. */
  readonly key = ++stepsEntered
  /** Whether this screen offers to ride an FTP test instead of having the FTP detected. */
  readonly canTakeFtpTest: boolean = false
  protected readonly isClosable: boolean = true
  /** The request to the web service that the member is waiting for. */
  status: 'idle' | 'loading' | 'accepting' | 'rejecting' = 'idle'
  /** The member's last decision about the FTP couldn't be sent to the web service. */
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

  /** Whether the member may close the detection of their FTP on this screen. They always may after a failed request. */
  get canCloseFlow(): boolean {
    return this.isClosable || this.hasFailed
  }

  get isDebugging(): boolean {
    return this.orchestrator.isDebugging
  }

  /** Called when the member leaves this screen. Subclasses stop their timers here. */
  dispose() {}

  /** Whether this screen is still open. Check it after waiting for an answer. */
  protected get isShown(): boolean {
    return this.orchestrator.activeViewModel === (this as unknown)
  }

  protected wait(status: AiFtpStepViewModel<Step>['status'] = 'loading') {
    runInAction(() => Object.assign(this, { status, hasFailed: false }))
  }

  /** Sends the member's decision about the FTP, unless another one is being sent. After a failure the member can try again. */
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
   * Goes on once the web service has accepted the FTP. A planned FTP test is replaced even if the member has closed the screen. If that
   * fails, the FTP stays accepted.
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
