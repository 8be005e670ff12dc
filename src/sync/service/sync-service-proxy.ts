import { makeObservable, observableRef, runInAction } from 'mobx'
import type { MessageBus } from '../../core/bus/message-bus'
import { type Message, MessageType } from '../../core/bus/message-type'
import type { TaggedLogger } from '../../core/logging/tagged-logger'
import type { SyncRequests } from '../../members/sync-requests'
import { type SyncRequest, SyncRequestMethods, type SyncRequestName, type SyncRequestType, syncRequests } from '../requests'
import type { SyncSnapshot } from './sync-state'

/**
 * Lets other processes send requests to the sync worker, and observe its state. Requests never throw, but answer whether they succeeded.
 */
export class SyncServiceProxy extends SyncRequestMethods implements SyncRequests {
  /** State that the worker last published. */
  state: SyncSnapshot | undefined

  constructor(
    private readonly messageBus: MessageBus,
    private readonly log: TaggedLogger,
  ) {
    super()
    makeObservable(this, { state: observableRef })
    messageBus.subscribe(MessageType.SyncServiceState, ({ value }) => this.#take(value))
    void this.#askForState()
  }

  /**
   * Whether the first sync after the sign-in has ended or has taken too long, so that screens needn't wait for it. Undefined while that
   * isn't known.
   */
  get isPrimeSyncComplete() {
    return this.state?.isPrimeSyncComplete
  }
  /** Whether the first sync after the sign-in has brought all that the member needs first. */
  get hasSuccessfulPrimeSync() {
    return this.state?.hasSuccessfulPrimeSync ?? false
  }
  /** Whether all settings of the member have been received from the web service since the sign-in. */
  get hasSuccessfulMemberSettingsSync() {
    return this.state?.hasSuccessfulMemberSettingsSync ?? false
  }
  get isFullSyncInProgress() {
    return this.state?.isFullSyncInProgress ?? false
  }
  /** A value of `SyncCategory`, or null. */
  get currentSyncAction() {
    return this.state?.currentSyncAction ?? null
  }
  /** Describes the table that is being synchronised now. `name` is the table's name. */
  get currentSyncMetadata() {
    return this.state?.currentSyncMetadata ?? null
  }

  /**
   * Asks for the upload of a ride that has just ended. Resolves as soon as the sync worker has received that request, not after the upload.
   */
  queuePostRide(workoutRecordId: string, ftpChanged: boolean) {
    return this.syncPostRide(workoutRecordId, ftpChanged, false)
  }

  cancel(reason: string) {
    void this.messageBus.publish({ type: MessageType.SyncCancel, reason })
  }

  /**
   * Makes the sync worker pause while a workout starts. It goes on after `releaseWorkoutStart` with the same `holdId`. Throws if the worker
   * doesn't confirm.
   */
  acquireWorkoutStart(holdId: string) {
    return this.#hold({ type: MessageType.SyncAcquireWorkoutStart, holdId })
  }

  /** Ends a pause of the sync worker. With `completedRideId`, the worker first waits until that ride has been loaded. */
  releaseWorkoutStart(holdId: string, completedRideId?: string) {
    return this.#hold({ type: MessageType.SyncReleaseWorkoutStart, holdId, completedRideId })
  }

  async request(name: SyncRequestName, fields: object): Promise<boolean> {
    const { message, limit }: SyncRequest = syncRequests[name]
    this.log.log(name, fields)
    try {
      // The sync worker must answer within the time limit of the request. If no answer has come a second later, the worker is gone.
      const answer = await this.#answerTo({ type: message, ...fields } as Message<SyncRequestType>, limit(fields as any) / 1000 + 1)
      return answer.startsWith('success')
    } catch (error) {
      this.log.log(`${message} request failed`, error)
      return false
    }
  }

  async #hold(request: Message<SyncRequestType>): Promise<void> {
    const answer = await this.#answerTo(request, 60).catch((error) => {
      throw new Error('Sync worker did not acknowledge workout start', { cause: error })
    })
    if (answer !== 'success') throw new Error(answer)
  }

  async #answerTo(request: Message<SyncRequestType>, timeout: number): Promise<string> {
    return (await this.messageBus.publish(request, { wait: { timeout, debugName: request.type } })).message
  }

  /** Asks the sync worker for its state. It only sends changes by itself, and the last one may have come before this window was opened. */
  async #askForState() {
    const { SyncServiceState } = MessageType
    const answer = await this.messageBus
      .publish({ type: SyncServiceState }, { wait: { debugName: SyncServiceState } })
      .catch(() => undefined)
    // If the sync worker is gone, the main process answers in its place. That answer contains no state.
    this.#take(answer?.value)
  }

  #take(state: SyncSnapshot | undefined) {
    if (state) runInAction(() => (this.state = state))
  }
}
