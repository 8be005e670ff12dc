import { beforeEach, expect, test } from 'vitest'
import { MessageBus } from '../core/bus/message-bus'
import { MessageType } from '../core/bus/message-type'
import { TestClock } from '../core/clock'
import { SimpleEmitter } from '../core/simple-emitter'
import { type Beats, beatsBy, type Moment } from '../platform/node/beat'
import { PlayerClockFactory } from './clock'

const start = Date.UTC(2024, 2, 5, 18)
let lines: string[]
let time: TestClock
let bus: MessageBus
let over: SimpleEmitter

beforeEach(() => {
  lines = []
  time = new TestClock(start)
  bus = new MessageBus()
  over = new SimpleEmitter()
})

function clockFrom(firstTick: number, beats: Beats = beatsBy(time)) {
  const write = (line: string) => void lines.push(line)
  const makeTaggedLogger = () => ({ log: write, logWithIndexing: write, logWithoutIndexing() {} }) as any
  const clock = new PlayerClockFactory(bus, { makeTaggedLogger }, beats).create((listener) => over.subscribe(listener), firstTick)
  /**
   * Seconds of the workout that the clock has played. Each has the time for which it was due and the time when it was played, in
   * milliseconds since the start.
   */
  const played: [tick: number, timestamp: number, at: number][] = []
  clock.onTick((tick) => played.push([tick, clock.lastTickTimestamp!.getTime() - start, time.now() - start]))
  return { clock, played: () => played.splice(0) }
}

test('A new ride begins at once, a resumed or paused one continues after a second', async () => {
  const { clock, played } = clockFrom(0)
  clock.start()
  time.pass(2000)
  expect(played()).toEqual([0, 1, 2].map((tick) => [tick, tick * 1000, tick * 1000]))

  const pauses: number[] = []
  clock.onPausedRecordingTick((at) => pauses.push(at.getTime() - start))
  clock.startPausedRecording()
  time.pass(2500)
  clock.start()
  time.pass(1000)
  expect(pauses).toEqual([2000, 3000, 4000])
  expect(played()).toEqual([[3, 5500, 5500]])

  clock.seek(120)
  time.pass(1000)
  expect(played()).toEqual([[120, 6500, 6500]])
  over.emit()
  await null
  time.pass(5000)
  expect(played()).toEqual([])
  expect(time.waiting).toBe(0)
})

test('Turbo mode plays ten ticks per second', async () => {
  const { clock, played } = clockFrom(7)
  clock.start()
  time.pass(500)
  await bus.publish({ type: MessageType.ToggleTurboMode })
  time.pass(200)
  expect(played()).toEqual([
    [7, 600, 600],
    [8, 700, 700],
  ])
  await bus.publish({ type: MessageType.ToggleTurboMode })
  time.pass(1000)
  expect(played()).toEqual([[9, 1700, 1700]])
})

/** Replaces the timer that drives the clock: the test triggers each signal itself and says which time it is. */
function handBeats() {
  let beat: (at: Moment) => void
  const beats: Beats = {
    async start(_, given) {
      beat = given
      return () => {}
    },
  }
  return { beats, beatAt: (running: number, date = running) => beat({ running, date: start + date }) }
}

test.each([
  ['late beats make up for what was missed', [3400, 3400], [6, 7, 8]],
  ['a computer that slept goes on with the next second, and one whose running time stood still, too', [60_000, 60_000], []],
  ['the date tells of a sleep where the running time stood still', [100, 60_000], []],
  ['a date that was set back changes nothing', [1000, -3_600_000], [6]],
])('%s', (_, [running, date], expected) => {
  const { beats, beatAt } = handBeats()
  const { clock, played } = clockFrom(6, beats)
  clock.start()
  beatAt(0)
  beatAt(running!, date)
  expect(played().map(([tick]) => tick)).toEqual(expected)
  // After the computer has slept, the clock starts counting anew with the next signal of its timer.
  if (expected.length) return
  beatAt(running! + 100, date! + 100)
  beatAt(running! + 1100, date! + 1100)
  expect(played()).toEqual([[6, date! + 1100, 0]])
})

test('A listener that throws is logged; the others still hear the tick, and the next tick follows', () => {
  const { clock, played } = clockFrom(0)
  clock.onTick(() => {
    throw new Error('broken')
  })
  const after: number[] = []
  clock.onTick((tick) => after.push(tick))
  clock.start()
  time.pass(1000)
  expect({ playedCount: played().length, after }).toEqual({ playedCount: 2, after: [0, 1] })
  expect(lines).toEqual([0, 1].map((tick) => expect.stringMatching(`^A listener failed at tick ${tick}. .*broken`)))
})

test('No tick follows the one at which a listener stops the clock', () => {
  const { beats, beatAt } = handBeats()
  const { clock, played } = clockFrom(3600, beats)
  clock.onTick(() => clock.pause())
  clock.start()
  beatAt(0)
  beatAt(3000)
  beatAt(4000)
  expect(played().map(([tick]) => tick)).toEqual([3600])
})
