import { expect, test, vi } from 'vitest'
import { compare, type LocalRow } from './manifest'

const time = (seconds: number) => Date.UTC(2026, 0, 1) + 1000 * seconds
const row = (id: number, seconds: number, state: LocalRow['state'] = 'current'): LocalRow => ({ id, updated: time(seconds), state })
const stub = (id: number, seconds: number) => ({ id, updated: new Date(time(seconds)).toISOString() })

test('rows are copied, fetched, sent or deleted according to their state and both times', () => {
  const rows = [
    row(1, 10.9),
    row(2, 9.9),
    row(3, 10, 'current'),
    row(4, 0, 'changed'),
    row(5, 0, 'changed'),
    row(6, 0, 'deleted'),
    row(7, 0, 'ignored'),
    row(8, 0, 'ignored'),
    row(12, Number.NaN),
  ]
  const stubs = [stub(1, 10.2), stub(2, 10), stub(4, 99), stub(6, 99), stub(7, 99), stub(9, 5), stub(10, 5), stub(11, 5), stub(12, 5)]
  const embedded = new Map([
    [10, time(5.5)],
    [11, time(4)],
  ])
  expect(compare(rows, stubs, embedded)).toEqual({
    embedded: [10],
    inbound: { items: [11, 12, 2, 9], deletions: [3] },
    outbound: { items: [4, 5], deletions: [6] },
  })
})

test.each(['America/New_York', 'Asia/Tokyo'])('a time without an offset is read as UTC, also on a computer in %s', (zone) => {
  vi.stubEnv('TZ', zone)
  try {
    const updated = new Date(time(10)).toISOString().replace('Z', '')
    expect(
      compare(
        [row(1, 9), row(2, 10)],
        [1, 2].map((id) => ({ id, updated })),
      ).inbound.items,
    ).toEqual([1])
  } finally {
    vi.unstubAllEnvs()
  }
})
