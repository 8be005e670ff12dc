import { type Clock, systemClock } from './clock'

export interface Throttled<Args extends unknown[]> {
  (...args: Args): void
  /** Cancels the call that is still waiting for the end of the period. */
  cancel(): void
}

/**
 * Returns a function that runs `call` at most once per `period` milliseconds. Of several quick calls, the first runs at once and the latest
 * at the end of the period; the others are dropped.
 */
export function throttled<Args extends unknown[]>(
  call: (...args: Args) => void,
  period: number,
  clock: Clock = systemClock,
): Throttled<Args> {
  let waiting: Args | undefined
  let endPeriod: (() => void) | undefined
  const run = (args: Args) => {
    waiting = undefined
    endPeriod = clock.after(period, () => {
      endPeriod = undefined
      if (waiting) run(waiting)
    })
    call(...args)
  }
  const throttledCall = (...args: Args) => {
    if (endPeriod) waiting = args
    else run(args)
  }
  return Object.assign(throttledCall, {
    cancel() {
      endPeriod?.()
      waiting = endPeriod = undefined
    },
  })
}
