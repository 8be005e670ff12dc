import { TickStatus } from './ride-lines'

// Each second of a ride has the number of the workout's second that was ridden. In our files the seconds of a pause repeat the last number,
// so that the workout continues where it stopped. The web service numbers all seconds consecutively.

interface Second {
  ticks: number
  status: TickStatus
}

/** Numbers the seconds of a ride consecutively, pauses included, as the web service expects it. */
export function spreadPausedTicks<T extends Second>(seconds: readonly T[]): T[] {
  let shift = 0
  let last = -1
  return seconds.map((second, at) => {
    const standsStill = second.status === TickStatus.Paused && (at === 0 || second.ticks === seconds[at - 1]!.ticks)
    if (standsStill) shift++
    last = standsStill ? last + 1 : second.ticks + shift
    return { ...second, ticks: last }
  })
}

/** Numbers the seconds of a ride as our files do: those of a pause repeat the number of the last second before it. */
export function collapsePausedTicks<T extends Second>(seconds: readonly T[]): T[] {
  let pauses = 0
  let last = 0
  return seconds.map((second) => {
    if (second.status === TickStatus.Paused) pauses++
    else last = second.ticks - pauses
    return { ...second, ticks: last }
  })
}

/**
 * Removes the seconds of pauses from a ride. It may be numbered as in this application's files, where a pause repeats the last number, or
 * as by the web service, which counts on during a pause.
 */
export function removePausedTicks<T extends Second>(seconds: readonly T[]): T[] {
  const kept: T[] = []
  let counted = 0
  let before = -1
  for (const second of seconds) {
    if (second.status !== TickStatus.Paused) {
      kept.push({ ...second, ticks: Math.max(second.ticks - counted, (kept.at(-1)?.ticks ?? -1) + 1) })
    } else if (second.ticks > before) counted++
    before = second.ticks
  }
  return kept
}
