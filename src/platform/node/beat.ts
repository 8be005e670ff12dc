import type { Clock } from '../../core/clock'

/** The time at which a timer's beat was due, however late the beat is handled. */
export interface Moment {
  /** Milliseconds of a clock that can't be set, unlike the date. Only the difference between two values has a meaning. */
  readonly running: number
  /** Date and time in milliseconds since 1970. */
  readonly date: number
}

/** A timer that is also exact in a minimised window. There the browser may slow down a page's own timers to one call a minute. */
export interface Beats {
  /** Calls `beat` at once, and then each time after `every` milliseconds. Returns a function that stops the timer. */
  start(every: number, beat: (at: Moment) => void): Promise<() => void>
}

/** The timer of a Node process. A page uses that of its Node process, so beats arrive in order with everything else from there. */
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

/** A timer that follows `clock` instead of real time. For tests, and for programs that simulate an hour of riding within seconds. */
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
