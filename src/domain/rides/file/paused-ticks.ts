import { TickStatus } from './ride-lines'

// Here the seconds of a pause repeat the tick before it, so the workout goes on where it stood. The web service counts them
// on, like any others.

interface Second {
  ticks: number
  status: TickStatus
}

/** As the web service takes them. */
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

/** As rides are kept here. */
export function collapsePausedTicks<T extends Second>(seconds: readonly T[]): T[] {
  let pauses = 0
  let last = 0
  return seconds.map((second) => {
    if (second.status === TickStatus.Paused) pauses++
    else last = second.ticks - pauses
    return { ...second, ticks: last }
  })
}

/** Without the pauses, whichever way their seconds are counted. */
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
