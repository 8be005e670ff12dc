import { type Clock, systemClock } from './clock'

export interface Throttled<Args extends unknown[]> {
  (...args: Args): void
  /** Drops the call that is still waiting. */
  cancel(): void
}

/** Limits `call` to once per `period` milliseconds. The first call of a burst runs at once, the latest at the end of the period. */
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
