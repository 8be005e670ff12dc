import { reaction } from 'mobx'
import { type Clock, systemClock } from '../../core/clock'
import { DisposerBag } from '../../core/disposer-bag'
import { SimpleEmitter } from '../../core/simple-emitter'
import { PlayerStage, type PlayerStageType } from '../../player/commands'
import type { WorkoutPlayerViewModel } from '../../player/view-model/workout-player-view-model'

export type AudioCue = 'join' | 'text' | 'intervalUp' | 'intervalDown' | 'endOfWorkout'

export interface CueEvent {
  readonly cue: AudioCue
  /** Volume from 0 to 1. */
  readonly volume: number
}

/** Seconds before the end of an interval at which a sound announces the next one. */
const notice = 3
/** Shortest time in milliseconds between two sounds of one kind. When the rider jumps back, the same second may be played again at once. */
const quiet = { intervals: 3500, texts: 15_000 }

/** Tells when to play a sound, so that riders needn't look at the screen: for new intervals, workout texts and riders who join. */
export class AudioCueEmitter {
  readonly cueEvents = new SimpleEmitter<CueEvent>()
  readonly playerStageEvents = new SimpleEmitter<PlayerStageType | null>()
  readonly #untilDispose = new DisposerBag()
  #intervalCueAt = 0
  #textAt = 0
  #text: unknown = null

  /** `group` is the room of a group workout, with the number of other riders in it. */
  constructor(
    private readonly player: WorkoutPlayerViewModel,
    group?: { readonly riders: number },
    private readonly clock: Clock = systemClock,
  ) {
    this.#untilDispose.add(
      reaction(
        () => player.text,
        () => this.#onText(),
      ),
      reaction(
        () => player.tickToDisplay,
        () => this.#onTick(),
      ),
      reaction(
        () => player.playerStage,
        (stage) => this.playerStageEvents.emit(stage),
      ),
    )
    if (!group) return
    this.#untilDispose.add(
      reaction(
        () => group.riders,
        (now, before) => before === 0 && now > 0 && this.emitCue('join'),
      ),
    )
  }

  emitCue(cue: AudioCue) {
    this.cueEvents.emit({ cue, volume: this.player.audioVolume })
  }

  dispose() {
    this.#untilDispose.dispose()
  }

  /** A text that appears within 15 seconds of the previous one makes no sound, and starts the 15 seconds anew. */
  #onText() {
    const { text, isWorkoutTextSoundEnabled } = this.player
    if (!isWorkoutTextSoundEnabled || !text?.isInstructionalText || !text.text.trim() || text === this.#text) return
    const isFirst = this.#text === null
    const gap = this.clock.now() - this.#textAt
    this.#text = text
    this.#textAt = this.clock.now()
    if (isFirst || gap >= quiet.texts) this.emitCue('text')
  }

  #onTick() {
    const { tickToDisplay: tick, currentIntervalSummary, stage, isWorkoutIntervalSoundEnabled } = this.player
    if (!isWorkoutIntervalSoundEnabled || stage !== PlayerStage.Running || tick === null) return
    if (!currentIntervalSummary || currentIntervalSummary.endTick - tick !== notice) return
    if (this.player.isOnLastInterval) return this.emitCue('endOfWorkout')
    if (this.clock.now() - this.#intervalCueAt < quiet.intervals) return
    this.#intervalCueAt = this.clock.now()
    this.emitCue(this.player.isNextIntervalIncrease ? 'intervalUp' : 'intervalDown')
  }
}
