import { expect, test } from 'vitest'
import { bestRide, inOrder, number, rearmedAt, type Segment } from './tape-pairing'

const segment = (tape: string, startMs: number, endMs: number, stop_reason: string | null = null): Segment => {
  const [, session_id = '', generation] = tape.split('-')
  const sidecar = {
    v: 1 as const,
    session_id,
    generation: Number(generation),
    started_unix_ms: startMs,
    stopped_unix_ms: endMs,
    stop_reason,
  }
  return { tape: `capture${tape.slice(tape.indexOf('-'))}.ndjson.gz`, startMs, endMs, sidecar }
}
const tapes = (segments: readonly Segment[]) => segments.map(({ tape }) => tape.slice('capture-'.length, -'.ndjson.gz'.length))

test('Tapes are sorted by the time of recording, and parts of one recording stay together', () => {
  const recorded = [
    segment('-b-0001', 50, 60),
    segment('-a-0002', 40, 45),
    segment('-a-0001-10', 30, 35),
    segment('-a-0001-02', 20, 25),
    segment('-a-0001', 10, 15),
    // Second part of the same recording. It seems to be older than the first part, as the computer's clock was wrong.
    segment('-a-0002-01', 5, 8),
  ]
  expect(tapes(inOrder(recorded))).toEqual(['a-0002', 'a-0002-01', 'a-0001', 'a-0001-02', 'a-0001-10', 'b-0001'])
})

const rides = [
  { id: 'morning', startMs: 0, endMs: 100 },
  { id: 'noon', startMs: 90, endMs: 200 },
]
test.each([
  ['the longer part', 80, 150, 'noon'],
  ['as long in both: the earlier ride', 80, 110, 'morning'],
  ['only its first moment', 200, 300, 'noon'],
  ['neither', 201, 300, undefined],
])('A tape belongs to the ride in which it was recorded: %s', (_, start, end, expected) => {
  expect(bestRide(segment('-a-0001', start, end), rides)?.id).toBe(expected)
})

test('A ride ends at the latest when the recorder is armed again', () => {
  const recorded = [segment('-a-0001', 10, 60, 're-arm'), segment('-a-0002', 60, 80, 're-arm'), segment('-a-0003', 80, 90)]
  expect(rearmedAt(rides[0]!, recorded)).toBe(60)
  expect(rearmedAt(rides[1]!, recorded)).toBeUndefined()
})

test.each([
  ['new ones', [undefined, undefined], 1, [1, 2], 3],
  ['a late one among others', [1, undefined, 2], 3, [1, 3, 2], 4],
  ['a ledger that was lost', [5, undefined], 1, [5, 6], 7],
  ['no number left', [undefined, undefined], 9999, [9999, undefined], 10_000],
])('Tapes of a ride get numbers that never change: %s', (_, known, next, numbers, then) => {
  expect(number(known, next)).toEqual({ numbers, next: then })
})
