import { holdSystemAwake } from './system-sleep'
import { type Window, windows } from './window'

/** Milliseconds between two checks whether the user is active. The pages are asked for that. */
const every = 5000
/** Milliseconds without a key press or mouse movement after which the user counts as idle. The browser allows no shorter time. */
const idleAfter = 60_000

/**
 * Code that runs in a page and keeps the display on. That ends when the page is hidden, reloaded or closed, so every visible page runs the
 * code again and again.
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
 * Keeps the computer and its display awake, and measures how long the user has been idle. Only web pages can do something about the display
 * and the user, so their help is needed.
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

  /** Starts the timer that keeps the display on and checks whether the user is active. */
  start() {
    setInterval(() => {
      this.#lookAtUser()
      if (this.#holds.size > 0) this.#holdDisplay()
    }, every).unref()
  }

  /**
   * Keeps the computer awake until the returned function is called. The display stays on only while a window is visible: a user who has
   * minimised it is doing something else.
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
    // The last check was long ago, so the computer has slept. Somebody has woken it, so the user counts as active.
    if (now - this.#lastLook > 3 * every) this.#idleSince = undefined
    this.#lastLook = now
    for (const window of this.#windows())
      window.evaluate(userState).then(
        (state) => {
          if (state === 'active') this.#idleSince = undefined
          if (state === 'idle') this.#idleSince ??= now - idleAfter
        },
        () => {}, // The page can't tell whether the user is active, for example without a screen.
      )
  }
}

/** Runs code in a window. Errors are ignored: the window may be closing, or its page may lack the function that is called. */
const tell = (window: Pick<Window, 'evaluate'>, code: string) => void window.evaluate(code).catch(() => {})

export const power = new Power(windows)
