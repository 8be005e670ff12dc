import { holdSystemAwake } from './system-sleep'
import { type Window, windows } from './window'

/** How often windows are asked, in milliseconds. */
const every = 5000
/** The least that the browser allows, in milliseconds. */
const idleAfter = 60_000

/** The browser gives the display back when the page that asked is hidden, reloaded or closed, so every shown page keeps asking. */
const holdDisplay = `(async () => {
  if (globalThis.displayHold?.released ?? true) globalThis.displayHold = await navigator.wakeLock.request('screen')
})()`
const releaseDisplay = 'void globalThis.displayHold?.release()'

const userState = `(async () => {
  if (!globalThis.idleDetector) {
    const detector = new IdleDetector()
    await detector.start({ threshold: ${idleAfter} })
    globalThis.idleDetector = detector
  }
  return idleDetector.userState
})()`

/** What only pages can do with the computer's display and learn of its user. */
export class Power {
  readonly #windows: () => readonly Pick<Window, 'state' | 'evaluate'>[]
  readonly #holdSystem: () => () => void
  readonly #holds = new Set<symbol>()
  #releaseSystem?: () => void
  #idleSince: number | undefined
  #lastLook = 0

  constructor(windows: () => readonly Pick<Window, 'state' | 'evaluate'>[], holdSystem = holdSystemAwake) {
    this.#windows = windows
    this.#holdSystem = holdSystem
  }

  /** From now on the other two work. */
  start() {
    setInterval(() => {
      this.#lookAtUser()
      if (this.#holds.size > 0) this.#holdDisplay()
    }, every).unref()
  }

  /**
   * The computer stays awake until the answered function is called, and the display on while a window is shown. Somebody may have
   * minimised it to watch a film.
   */
  keepAwake(): () => void {
    const hold = Symbol()
    this.#holds.add(hold)
    this.#releaseSystem ??= this.#holdSystem()
    this.#holdDisplay()
    return () => {
      if (!this.#holds.delete(hold) || this.#holds.size > 0) return
      this.#releaseSystem?.()
      this.#releaseSystem = undefined
      for (const window of this.#windows()) tell(window, releaseDisplay)
    }
  }

  /** Since the last key or mouse movement; 0 during the first minute. */
  idleSeconds(): number {
    return this.#idleSince === undefined ? 0 : Math.floor((this.#lastLook - this.#idleSince) / 1000)
  }

  #holdDisplay() {
    for (const window of this.#windows()) if (['normal', 'maximized', 'fullscreen'].includes(window.state)) tell(window, holdDisplay)
  }

  #lookAtUser() {
    const now = Date.now()
    // The computer slept, and somebody may have woken it.
    if (now - this.#lastLook > 3 * every) this.#idleSince = undefined
    this.#lastLook = now
    for (const window of this.#windows())
      window.evaluate(userState).then(
        (state) => {
          if (state === 'active') this.#idleSince = undefined
          if (state === 'idle') this.#idleSince ??= now - idleAfter
        },
        () => {}, // A window without a screen, or with a page that can't know.
      )
  }
}

/** It may be closing, or show a page that can't. */
const tell = (window: Pick<Window, 'evaluate'>, code: string) => void window.evaluate(code).catch(() => {})

export const power = new Power(windows)
