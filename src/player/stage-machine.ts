import type { TaggedLogger } from '../core/logging/tagged-logger'
import { ObservableValue } from '../core/observable-value'
import type { SimpleEmitter } from '../core/simple-emitter'
import { CompletionType, type ControlMessage, type PlayerInternalEvent, PlayerMessage, PlayerStageType, type StageRecord } from './commands'

/**
 * Determines whether a ride is running, paused or over. It must be the first to hear of each command and event, so that all others already
 * see the new state.
 */
export class StageMachine {
  readonly #stage = new ObservableValue<StageRecord>({ stage: null, completionType: null })
  #isDisposed = false

  constructor(
    private readonly log: Pick<TaggedLogger, 'logWithIndexing' | 'logWithoutIndexing'>,
    /** Called once when the ride's workout player is to be cleaned up. Listeners of the ride's stage aren't told about that. */
    private readonly onDisposeRequested: () => void,
  ) {}

  get current(): StageRecord {
    return this.#stage.value
  }

  get isDisposed() {
    return this.#isDisposed
  }

  /** Calls the listener at once and whenever the ride starts, pauses or ends. Returns a function that unsubscribes. */
  subscribe(listener: (record: StageRecord) => void): () => void {
    return this.#stage.subscribe(listener)
  }

  /** Calls the listener once, when the ride is in a stage that fits. That may be the current one. */
  subscribeToFirst(fits: (record: StageRecord) => boolean, listener: (record: StageRecord) => void): () => void {
    let remove: (() => void) | undefined
    let isDone = false
    remove = this.#stage.subscribe((record) => {
      if (isDone || !fits(record)) return
      isDone = true
      remove?.()
      listener(record)
    })
    if (isDone) remove()
    return remove
  }

  attachAsFirstListener(controlMessages: SimpleEmitter<ControlMessage>, internalEvents: SimpleEmitter<PlayerInternalEvent>): () => void {
    if (controlMessages.listenerCount || internalEvents.listenerCount) {
      throw new Error('StageMachine must be the first listener on the command emitters.')
    }
    const removers = [controlMessages, internalEvents].map((emitter) => emitter.subscribe((input) => this.dispatch(input)))
    return () => {
      for (const remove of removers) remove()
    }
  }

  dispatch(input: ControlMessage | PlayerInternalEvent) {
    if (this.#isDisposed) return
    const next = this.#next(input)
    if (input.type === PlayerMessage.Dispose) {
      this.#isDisposed = true
      this.onDisposeRequested()
    } else if (next !== this.current) this.#stage.emit(next)
  }

  /** The stage of the ride after this command or event. If nothing changes, it's the same object as before. */
  #next({ type }: ControlMessage | PlayerInternalEvent): StageRecord {
    const { current, log } = this
    const { stage } = current
    const { Running, Paused, WorkoutComplete, Discarded } = PlayerStageType
    const at = (next: PlayerStageType, completionType: CompletionType | null = null) => ({ stage: next, completionType })
    switch (type) {
      case PlayerMessage.Save:
        if (stage === WorkoutComplete || stage === Discarded) {
          log.logWithoutIndexing('Save requested but the workout is already complete or discarded; ignoring.')
          return current
        }
        log.logWithoutIndexing('Save requested')
        return at(WorkoutComplete, CompletionType.UserRequested)
      case PlayerMessage.Discard:
        if (stage === Discarded) {
          log.logWithoutIndexing('Discard requested but the ride is already discarded; ignoring.')
          return current
        }
        log.logWithoutIndexing('Discard requested')
        return at(Discarded)
      case PlayerMessage.Play:
        return stage === null || stage === Paused ? at(Running) : current
      case PlayerMessage.Pause:
        return stage === null || stage === Running ? at(Paused) : current
      case 'END_TICK_REACHED':
        if (stage === Running) return at(WorkoutComplete, CompletionType.EndTickReached)
        log.logWithIndexing(`Error: player performed end tick while in stage: ${JSON.stringify(current)}`)
        return current
      default:
        return current
    }
  }
}
