import { holdSystemAwake } from './system-sleep'
import { type Window, windows } from './window'

/** Milliseconds between two questions to the pages whether the user is active. */
const every = 5000
/** Milliseconds without input after which a user counts as idle. The browser allows no shorter time. */
const idleAfter = 60_000

/**
 * Code that keeps the display on. The browser drops this lock when the page is hidden, reloaded or closed,
 * so every visible page repeats the request.
 */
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

/**
 * Keeps the computer and its display awake, and measures how long the user has been idle. Display and user are only accessible to pages.
 */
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

  /** Starts the timer that keeps the display on and looks for user activity. */
  start() {
    setInterval(() => {
      this.#lookAtUser()
      if (this.#holds.size > 0) this.#holdDisplay()
    }, every).unref()
  }

  /**
   * Keeps the computer awake until the returned function is called. The display is kept on only while a window is shown: a user who
   * has minimised it is doing something else.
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

  /** Seconds since the last key press or mouse movement; 0 during the first minute. */
  idleSeconds(): number {
    return this.#idleSince === undefined ? 0 : Math.floor((this.#lastLook - this.#idleSince) / 1000)
  }

  #holdDisplay() {
    for (const window of this.#windows()) if (['normal', 'maximized', 'fullscreen'].includes(window.state)) tell(window, holdDisplay)
  }

  #lookAtUser() {
    const now = Date.now()
    // The computer has slept, and the user may have woken it.
    if (now - this.#lastLook > 3 * every) this.#idleSince = undefined
    this.#lastLook = now
    for (const window of this.#windows())
      window.evaluate(userState).then(
        (state) => {
          if (state === 'active') this.#idleSince = undefined
          if (state === 'idle') this.#idleSince ??= now - idleAfter
        },
        () => {}, // Fails without a screen and in pages that can't detect activity.
      )
  }
}

/** Runs code in a window. Failures are ignored: the window may be closing, or its page may lack this function. */
const tell = (window: Pick<Window, 'evaluate'>, code: string) => void window.evaluate(code).catch(() => {})

export const power = new Power(windows)
