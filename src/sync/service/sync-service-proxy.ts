import { makeObservable, observableRef, runInAction } from 'mobx'
import type { MessageBus } from '../../core/bus/message-bus'
import { type Message, MessageType } from '../../core/bus/message-type'
import type { TaggedLogger } from '../../core/logging/tagged-logger'
import type { SyncRequests } from '../../members/sync-requests'
import { type SyncRequest, SyncRequestMethods, type SyncRequestName, type SyncRequestType, syncRequests } from '../requests'
import type { SyncSnapshot } from './sync-state'

/**
 * The sync worker's service, as other processes see it. What it's asked for never fails: true means that it was done. Its state
 * can be followed.
 */
export class SyncServiceProxy extends SyncRequestMethods implements SyncRequests {
  /** As the worker last told. */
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

  /** What a member needs first after signing in is there, or took too long. Undefined while that isn't known. */
  get isPrimeSyncComplete() {
    return this.state?.isPrimeSyncComplete
  }
  /** All settings of the member have come since the sign-in. */
  get hasSuccessfulMemberSettingsSync() {
    return this.state?.hasSuccessfulMemberSettingsSync ?? false
  }
  get isFullSyncInProgress() {
    return this.state?.isFullSyncInProgress ?? false
  }
  /** One of `SyncCategory`. */
  get currentSyncAction() {
    return this.state?.currentSyncAction ?? null
  }
  /** Its `name` is that of a table. */
  get currentSyncMetadata() {
    return this.state?.currentSyncMetadata ?? null
  }

  /** As `syncPostRide`, but answered as soon as the worker has taken note. */
  queuePostRide(workoutRecordId: string, ftpChanged: boolean) {
    return this.syncPostRide(workoutRecordId, ftpChanged, false)
  }

  cancel(reason: string) {
    void this.messageBus.publish({ type: MessageType.SyncCancel, reason })
  }

  /** Keeps the worker from syncing until the hold is released. Fails when the worker can't. */
  acquireWorkoutStart(holdId: string) {
    return this.#hold({ type: MessageType.SyncAcquireWorkoutStart, holdId })
  }

  /** With a ride, the worker first waits until that has been loaded. */
  releaseWorkoutStart(holdId: string, completedRideId?: string) {
    return this.#hold({ type: MessageType.SyncReleaseWorkoutStart, holdId, completedRideId })
  }

  async request(name: SyncRequestName, fields: object): Promise<boolean> {
    const { message, limit }: SyncRequest = syncRequests[name]
    this.log.log(name, fields)
    try {
      // The worker keeps to the limit. One that answers later than this is gone.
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

  /** The worker may have told before this window was there to hear it. */
  async #askForState() {
    const { SyncServiceState } = MessageType
    const answer = await this.messageBus
      .publish({ type: SyncServiceState }, { wait: { debugName: SyncServiceState } })
      .catch(() => undefined)
    // The main process answers for a worker that is gone, and without a state.
    this.#take(answer?.value)
  }

  #take(state: SyncSnapshot | undefined) {
    if (state) runInAction(() => (this.state = state))
  }
}
