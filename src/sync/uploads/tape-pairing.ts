import { maxGeneration, numbered, type TapeSidecar } from './tape-folder'

/** A period, in milliseconds since 1970. */
interface Span {
  startMs: number
  endMs: number
}

/** A tape whose recording has ended. */
export interface Segment extends Span {
  tape: string
  sidecar: TapeSidecar
}

export interface Ride extends Span {
  id: string
}

/** Sorts tapes by the time of recording. If a recording was split into several tapes, they stay together. */
export function inOrder<S extends Segment>(segments: readonly S[]): S[] {
  const group = ({ sidecar }: Segment) => `${sidecar.session_id} ${sidecar.generation}`
  const starts = new Map<string, number>()
  for (const segment of segments)
    starts.set(group(segment), Math.min(segment.startMs, starts.get(group(segment)) ?? Number.POSITIVE_INFINITY))
  return [...segments].sort(
    (one, other) =>
      starts.get(group(one))! - starts.get(group(other))! ||
      compareTexts(one.sidecar.session_id, other.sidecar.session_id) ||
      one.sidecar.generation - other.sidecar.generation ||
      splitOf(one) - splitOf(other) ||
      compareTexts(one.tape, other.tape),
  )
}

/** Finds the ride during which most of a tape was recorded. */
export function bestRide<R extends Ride>(segment: Segment, rides: readonly R[]): R | undefined {
  const [best] = rides
    .filter((ride) => overlap(segment, ride) >= 0)
    .sort((one, other) => overlap(segment, other) - overlap(segment, one) || one.startMs - other.startMs || compareTexts(one.id, other.id))
  return best
}

/**
 * Time at which a new recording of the sensors began during the ride; undefined if none did. A new one begins only after a ride. So this
 * ride had ended by then, even if it seems to have lasted longer.
 */
export function rearmedAt(ride: Ride, segments: readonly Segment[]): number | undefined {
  const ends = segments.filter(({ sidecar }) => sidecar.stop_reason === 're-arm').filter((segment) => overlap(segment, ride) >= 0)
  return ends.length ? Math.min(...ends.map(({ endMs }) => endMs)) : undefined
}

/**
 * Gives numbers to the tapes of a ride. `known` has the numbers so far in the order of recording, with undefined for new tapes. `next` is
 * the lowest number that was never used. When all numbers are used up, a tape gets none.
 */
export function number(known: readonly (number | undefined)[], next: number): { numbers: (number | undefined)[]; next: number } {
  next = Math.max(next, ...known.map((generation) => (generation ?? 0) + 1))
  const numbers = known.map((generation) => generation ?? (next <= maxGeneration ? next++ : undefined))
  return { numbers, next }
}

/** Milliseconds that two periods have in common; negative if there is a gap between them. */
const overlap = (one: Span, other: Span) => Math.min(one.endMs, other.endMs) - Math.max(one.startMs, other.startMs)

const compareTexts = (one: string, other: string) => (one < other ? -1 : one > other ? 1 : 0)

/** A recording that grew too long is split into several tapes. This is the number of such a part, which its file name contains. */
function splitOf({ tape, sidecar }: Segment): number {
  const [, part] = tape.split(`capture-${sidecar.session_id}-${numbered(sidecar.generation)}`)
  return Number(/^-(\d{2,})\./.exec(part ?? '')?.[1] ?? 0)
}
