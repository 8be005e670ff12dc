import { maxGeneration, numbered, type TapeSidecar } from './tape-folder'

/** A stretch of time, in milliseconds since 1970. */
interface Span {
  startMs: number
  endMs: number
}

/** A tape that is complete. */
export interface Segment extends Span {
  tape: string
  sidecar: TapeSidecar
}

export interface Ride extends Span {
  id: string
}

/** In the order of recording. Tapes of one arming stay together, whatever other sessions recorded meanwhile. */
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

/** The ride during which most of the segment was recorded. */
export function bestRide<R extends Ride>(segment: Segment, rides: readonly R[]): R | undefined {
  const [best] = rides
    .filter((ride) => overlap(segment, ride) >= 0)
    .sort((one, other) => overlap(segment, other) - overlap(segment, one) || one.startMs - other.startMs || compareTexts(one.id, other.id))
  return best
}

/** When the recorder was armed anew during the ride: the next ride had begun then, however long this one seems. */
export function rearmedAt(ride: Ride, segments: readonly Segment[]): number | undefined {
  const ends = segments.filter(({ sidecar }) => sidecar.stop_reason === 're-arm').filter((segment) => overlap(segment, ride) >= 0)
  return ends.length ? Math.min(...ends.map(({ endMs }) => endMs)) : undefined
}

/**
 * Numbers a ride's tapes. `known` are the numbers that they have, in the order of recording, undefined for new ones; `next` is
 * the first that was never given. When there are none left, a tape stays without.
 */
export function number(known: readonly (number | undefined)[], next: number): { numbers: (number | undefined)[]; next: number } {
  next = Math.max(next, ...known.map((generation) => (generation ?? 0) + 1))
  const numbers = known.map((generation) => generation ?? (next <= maxGeneration ? next++ : undefined))
  return { numbers, next }
}

/** Negative when they have nothing in common. */
const overlap = (one: Span, other: Span) => Math.min(one.endMs, other.endMs) - Math.max(one.startMs, other.startMs)

const compareTexts = (one: string, other: string) => (one < other ? -1 : one > other ? 1 : 0)

/** A tape that grew too long was split, and its parts are counted. */
function splitOf({ tape, sidecar }: Segment): number {
  const [, part] = tape.split(`capture-${sidecar.session_id}-${numbered(sidecar.generation)}`)
  return Number(/^-(\d{2,})\./.exec(part ?? '')?.[1] ?? 0)
}
