import { makeAutoObservable, observableRef, reaction } from 'mobx'
import type { MessageBus } from '../../core/bus/message-bus'
import { MessageType } from '../../core/bus/message-type'
import type { Clock } from '../../core/clock'
import { displayLanguage } from '../../members/locale/catalog'

export interface ShownText {
  readonly text: string
  /**
   * True for a text that belongs to the workout, false for a notice such as that of a pause. Riders can only switch off the texts of
   * workouts.
   */
  readonly isInstructionalText: boolean
  readonly type?: 'pause'
}

/** Milliseconds for which a notice stays. */
const noticeTime = 3000

/**
 * Chooses the one text that the rider sees above the chart. While the window is reduced to a narrow strip, the text is also shown in a
 * window above all others.
 */
export class InstructionalTextController {
  private shown: ShownText | null = null
  isInstructionalTextEnabled = false
  /** Cancels the timer that removes the current notice. */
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

  /** Shows the text that the workout has for the current second. A notice stays until its time is over or the workout has a text. */
  setInstructionalTextForCurrentTick(text: string | null) {
    if (!this.isInstructionalTextEnabled || (text === null && this.#keep)) return
    // Show the workout's text once, not anew in every second.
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
