import type { Clock } from '../../core/clock'

/** When a beat was due to the process that beats, however late it's worked on. */
export interface Moment {
  /** Milliseconds that nobody can set, unlike the date. Only differences mean something. */
  readonly running: number
  /** Milliseconds since 1970. */
  readonly date: number
}

/** A timer that keeps its pace in a minimised window, where the browser may slow down the page's own to one beat a minute. */
export interface Beats {
  /** The first comes at once, the others after so many milliseconds each. Answers a function that ends them. */
  start(every: number, beat: (at: Moment) => void): Promise<() => void>
}

/** Those of a page come from its Node process, in order with all else that it hears from there. */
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

/** For tests, and for programs that play an hour within seconds: their clock goes on when it's told. */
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
