import { when } from 'mobx'
import type { CancellationToken } from '../../api/http/cancellation'
import type { MessageBus } from '../../core/bus/message-bus'
import { type Message, MessageType } from '../../core/bus/message-type'
import { type Clock, systemClock } from '../../core/clock'
import { SyncServiceState } from '../../enums/services'
import type { SyncAction } from '../actions/action'
import { SyncCategory } from '../actions/category'

/** State of the sync worker, in the form in which all windows receive it. */
export type SyncSnapshot = NonNullable<Message<typeof MessageType.SyncServiceState>['value']>

/** Milliseconds after which screens stop waiting for the first sync after a sign-in. */
const primeLimit = 60_000

const idle = { currentSyncMetadata: null, currentSyncPercentage: 0, isCalendarSyncing: false }

/** Tells all windows what the sync worker is doing, each time that changes. */
export class SyncState {
  #snapshot: SyncSnapshot = {
    ...idle,
    state: SyncServiceState.Stopped,
    currentSyncAction: null,
    isFirstAppLoad: true,
    isFullSyncInProgress: false,
    fullSyncInterrupted: false,
    fullSyncSucceededOrFailedWithoutBeingInterruptedByRide: false,
    isPrimeSyncComplete: undefined,
    hasSuccessfulPrimeSync: false,
    hasSuccessfulMemberSettingsSync: false,
    isCustomPlanPhasesSyncInProgress: false,
  }
  /** Sync jobs that have begun. Only the last one is working; the others pause until it has ended. */
  readonly #running: SyncAction[] = []
  #endPrimeLimit = () => {}

  constructor(
    private readonly messageBus: MessageBus,
    private readonly clock: Clock = systemClock,
  ) {
    messageBus.subscribe(MessageType.SyncStarted, ({ metadata }) =>
      this.change({ currentSyncMetadata: metadata, currentSyncPercentage: 0, isCalendarSyncing: metadata.isCalendarRelated }),
    )
    // Each progress message names the table again, as the upload of a ride may have come in between and changed the name.
    messageBus.subscribe(MessageType.SyncProgress, ({ metadata, info }) => {
      const currentSyncPercentage = Math.round(info.percentage * 100)
      this.change({ currentSyncMetadata: metadata, currentSyncPercentage, isCalendarSyncing: metadata.isCalendarRelated })
    })
    messageBus.subscribe(MessageType.SyncCompleted, () => this.change(idle))
    messageBus.subscribe(MessageType.SyncServiceState, ({ value }, reply) => {
      if (!value) reply?.({ type: MessageType.SyncServiceState, value: this.#snapshot })
    })
  }

  get snapshot(): SyncSnapshot {
    return this.#snapshot
  }

  change(change: Partial<SyncSnapshot>) {
    if (Object.entries(change).every(([name, value]) => this.#snapshot[name as keyof SyncSnapshot] === value)) return
    this.#snapshot = { ...this.#snapshot, ...change }
    void this.messageBus.publish({ type: MessageType.SyncServiceState, value: this.#snapshot })
  }

  /** Runs a sync job, and tells all windows how far it is. */
  async during(action: SyncAction, cancelToken: CancellationToken): Promise<boolean> {
    this.#running.push(action)
    this.#started(action)
    const stopWatching = when(
      () => action.isProductive,
      () => this.#show(),
    )
    let hasSucceeded = false
    try {
      hasSucceeded = await action.run(cancelToken)
      return hasSucceeded
    } finally {
      stopWatching()
      this.#running.pop()
      this.#ended(action, hasSucceeded, cancelToken.aborted)
    }
  }

  #started({ name }: SyncAction) {
    if (name === SyncCategory.Full) this.change({ isFullSyncInProgress: true, fullSyncInterrupted: false })
    if (name === SyncCategory.CustomPlanPhases) this.change({ isCustomPlanPhasesSyncInProgress: true })
    if (name === SyncCategory.Prime && !this.#snapshot.isPrimeSyncComplete) {
      this.#endPrimeLimit()
      this.#endPrimeLimit = this.clock.after(primeLimit, () => this.change({ isPrimeSyncComplete: true }))
      this.change({ isPrimeSyncComplete: false })
    }
    this.#show()
  }

  #ended({ name }: SyncAction, hasSucceeded: boolean, isInterrupted: boolean) {
    if (name === SyncCategory.Full) {
      this.change({
        isFullSyncInProgress: false,
        fullSyncInterrupted: isInterrupted,
        fullSyncSucceededOrFailedWithoutBeingInterruptedByRide: !isInterrupted,
        isFirstAppLoad: this.#snapshot.isFirstAppLoad && isInterrupted,
      })
    }
    if (name === SyncCategory.CustomPlanPhases) this.change({ isCustomPlanPhasesSyncInProgress: false })
    if (name === SyncCategory.Prime && !isInterrupted) {
      this.#endPrimeLimit()
      this.change({ isPrimeSyncComplete: true, hasSuccessfulPrimeSync: hasSucceeded || this.#snapshot.hasSuccessfulPrimeSync })
    }
    this.#show()
  }

  #show() {
    const action = this.#running.at(-1)
    const state = action?.isProductive ? SyncServiceState.Productive : action ? SyncServiceState.Running : SyncServiceState.Stopped
    this.change({ state, currentSyncAction: action?.name ?? null })
  }
}
