import { expect, test } from 'vitest'
import { collapsePausedTicks, removePausedTicks, spreadPausedTicks } from './paused-ticks'
import { TickStatus } from './ride-lines'

const seconds = (text: string) =>
  text.split(' ').map((tick) => ({ ticks: Number.parseInt(tick, 10), status: tick.endsWith('p') ? TickStatus.Paused : TickStatus.None }))

test.each([
  ['no pause', '0 1 2', '0 1 2', '0 1 2'],
  ['two pauses', '0 1 1p 1p 2 3 3p 4', '0 1 2p 3p 4 5 6p 7', '0 1 2 3 4'],
  ['a pause before a skipped stretch', '0 1 1p 1p 500', '0 1 2p 3p 502', '0 1 500'],
  ['a pause at the start', '0p 0 1', '0p 1 2', '0 1'],
])('seconds of %s are renumbered for the web service, and back', (_, here, there, ridden) => {
  expect(spreadPausedTicks(seconds(here))).toEqual(seconds(there))
  expect(collapsePausedTicks(seconds(there))).toEqual(seconds(here))
  for (const counted of [here, there]) expect(removePausedTicks(seconds(counted))).toEqual(seconds(ridden))
})
