import type { Clock } from '../../core/clock'

/** When a timer's call was due, even if the call is handled late. */
export interface Moment {
  /** Milliseconds on a clock that the user can't set. Only the difference between two values has a meaning. */
  readonly running: number
  /** Date and time of the computer's clock, in milliseconds since 1970. */
  readonly date: number
}

/** A timer that is exact even in a minimised window. There, the browser may slow down a page's own timers to one call a minute. */
export interface Beats {
  /** Calls `beat` at once, and then each time that `every` milliseconds have passed. Returns a function that stops the timer. */
  start(every: number, beat: (at: Moment) => void): Promise<() => void>
}

/**
 * The timer runs in a Node process. A page uses the timer of the Node process beside it, so its calls arrive in order with everything else
 * from there.
 */
export const beats: Beats = {
  async start(every, beat) {
    const tell = () => beat({ running: performance.now(), date: Date.now() })
    const first = setImmediate(tell)
    const others = setInterval(tell, every)
    return () => {
      clearImmediate(first)
      clearInterval(others)
    }
  },
}

/**
 * A timer that follows a simulated clock instead of real time. It's for tests, and for programs that simulate an hour of riding within
 * seconds.
 */
export const beatsBy = (clock: Clock): Beats => ({
  async start(every, beat) {
    const next = () => {
      stop = clock.after(every, next)
      beat({ running: clock.now(), date: clock.now() })
    }
    let stop = clock.after(0, next)
    return () => stop()
  },
})
