import { makeObservable, observableRef, runInAction } from 'mobx'
import type { MessageBus } from '../../core/bus/message-bus'
import { type Message, MessageType, type Reply } from '../../core/bus/message-type'
import type { TaggedLogger } from '../../core/logging/tagged-logger'
import type { SyncRequests } from '../../members/sync-requests'
import type { SyncSnapshot } from './sync-state'

/** All that is answered with "success" or "error". */
type Request = { [T in MessageType]: Reply<T> extends Message<typeof MessageType.Simple> ? Message<T> : never }[MessageType]

/**
 * The sync worker's service, as other processes see it. What it's asked for never fails: true means that it was done. Its state
 * can be followed.
 */
export class SyncServiceProxy implements SyncRequests {
  /** As the worker last told. */
  state: SyncSnapshot | undefined

  constructor(
    private readonly messageBus: MessageBus,
    private readonly log: TaggedLogger,
  ) {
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

  syncFull() {
    return this.#ask({ type: MessageType.SyncExecuteFull })
  }

  syncMember(timezoneUpdated = false) {
    return this.#ask({ type: MessageType.SyncMember, timezoneUpdated })
  }

  /** The worker gives all of these the same priority. */
  syncMemberSetting(id: string) {
    this.log.log('syncMemberSetting', { id })
    return this.#ask({ type: MessageType.SyncMemberSetting, id })
  }

  syncTranslations() {
    this.log.log('syncTranslations')
    return this.#ask({ type: MessageType.SyncTranslation })
  }

  syncFitnessThresholds() {
    return this.#ask({ type: MessageType.SyncFitnessThresholds })
  }

  syncProgressionLevels() {
    return this.#ask({ type: MessageType.SyncProgressionLevels })
  }

  syncCustomPlanPhases() {
    return this.#ask({ type: MessageType.SyncCustomPlanPhases })
  }

  /** Uploads the archives that the support page has made of the data directory. */
  syncAppDataZips(numRetries = 0) {
    return this.#ask({ type: MessageType.SyncAppDataZips, numRetries })
  }

  /** Sends a ride that has just ended, and fetches what the service makes of it. */
  syncPostRide(workoutRecordId: string, ftpChanged: boolean) {
    return this.#ask({ type: MessageType.SyncExecutePostRide, workoutRecordId, ftpChanged, waitForCompletion: true }, 16)
  }

  /** The same, answered as soon as the worker has taken note. */
  queuePostRide(workoutRecordId: string, ftpChanged: boolean) {
    return this.#ask({ type: MessageType.SyncExecutePostRide, workoutRecordId, ftpChanged, waitForCompletion: false }, 16)
  }

  resyncRide(workoutRecordId: string, timeout = 15_000) {
    this.log.log('resyncRide', { workoutRecordId })
    return this.#ask({ type: MessageType.SyncExecuteResyncRide, workoutRecordId, timeout }, timeout / 1000 + 1)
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

  async #ask(request: Request, timeout = 180): Promise<boolean> {
    try {
      return (await this.#answerTo(request, timeout)).startsWith('success')
    } catch (error) {
      this.log.log(`${request.type} request failed`, error)
      return false
    }
  }

  async #hold(request: Request): Promise<void> {
    const answer = await this.#answerTo(request, 60).catch((error) => {
      throw new Error('Sync worker did not acknowledge workout start', { cause: error })
    })
    if (answer !== 'success') throw new Error(answer)
  }

  async #answerTo(request: Request, timeout: number): Promise<string> {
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
