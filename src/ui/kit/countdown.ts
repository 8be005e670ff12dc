/*
 * Splits the time to a date into units; the interval only forces a render, and each render asks
 * the clock anew.
 */
import type { DateTime } from 'luxon'
import { useEffect, useReducer } from 'react'

/** The time left until the `target` date, updated every second. */
export function useCountdown(target: DateTime, now: () => DateTime) {
  const [, tick] = useReducer((ticks: number) => ticks + 1, 0)
  useEffect(() => {
    const timer = setInterval(tick, 1000)
    return () => clearInterval(timer)
  }, [])
  // Stops at 0 once the target has passed. All units come from this one whole number, so they
  // always fit together.
  const seconds = Math.max(0, Math.floor(target.diff(now()).as('seconds')))
  return {
    days: Math.floor(seconds / 86_400),
    hours: Math.floor(seconds / 3600) % 24,
    minutes: Math.floor(seconds / 60) % 60,
    seconds: seconds % 60,
  }
}
