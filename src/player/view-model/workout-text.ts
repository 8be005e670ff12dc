import { makeAutoObservable, observableRef, reaction } from 'mobx'
import type { MessageBus } from '../../core/bus/message-bus'
import { MessageType } from '../../core/bus/message-type'
import type { Clock } from '../../core/clock'
import { displayLanguage } from '../../members/locale/catalog'

export interface ShownText {
  readonly text: string
  /** Of the workout. The others are the player's own notices, which riders can't switch off. */
  readonly isInstructionalText: boolean
  readonly type?: 'pause'
}

/** How long a notice stays, in milliseconds. */
const noticeTime = 3000

/** Decides on the one text over the chart. A player that's only a strip has it in a window above the others, too. */
export class InstructionalTextController {
  private shown: ShownText | null = null
  isInstructionalTextEnabled = false
  /** Ends the waiting of a notice for its end. */
  #keep: (() => void) | null = null
  readonly #stopTelling: () => void

  constructor(
    messageBus: Pick<MessageBus, 'publish'>,
    private readonly clock: Clock,
  ) {
    makeAutoObservable<this, 'shown' | 'clock'>(this, { shown: observableRef, clock: false })
    this.#stopTelling = reaction(
      () => this.workoutText,
      (text) => void messageBus.publish({ type: MessageType.FloatingText, text, language: displayLanguage() }),
      { fireImmediately: true },
    )
  }

  get workoutText(): ShownText | null {
    return this.shown?.isInstructionalText && !this.isInstructionalTextEnabled ? null : this.shown
  }

  setInstructionalTextEnabled(isEnabled: boolean) {
    this.isInstructionalTextEnabled = isEnabled
  }

  /** A notice stays until its time is over or the workout has something to say. */
  setInstructionalTextForCurrentTick(text: string | null) {
    if (!this.isInstructionalTextEnabled || (text === null && this.#keep)) return
    // The same text is told once, not every second.
    if (this.shown?.isInstructionalText && this.shown.text === text) return
    this.#show(text === null ? null : { text, isInstructionalText: true })
  }

  showNonInstructionalText(text: string, type?: 'pause', milliseconds = noticeTime) {
    this.#show({ text, isInstructionalText: false, type })
    this.#keep = this.clock.after(milliseconds, () => this.clearNonInstructionalText())
  }

  clearNonInstructionalText() {
    if (this.shown && !this.shown.isInstructionalText) this.#show(null)
  }

  dispose() {
    this.#keep?.()
    this.#stopTelling()
  }

  #show(text: ShownText | null) {
    this.#keep?.()
    this.#keep = null
    this.shown = text
  }
}
