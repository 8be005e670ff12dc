import { autorun } from 'mobx'
import { expect, test } from 'vitest'
import { TestClock } from '../core/clock'
import { type GroupMessage, GroupMessageType } from './protocol'
import { GroupRiders } from './riders'

const { Data, Tick, IntervalSummary, Status, CameraStatus } = GroupMessageType

function testRiders() {
  const time = new TestClock()
  const voices: string[] = []
  const listen = (stream: MediaStream) => ({ micLevelBucket: 40, dispose: () => voices.push(`${stream}`) })
  const riders = new GroupRiders({ workoutId: 7 }, { clock: time, listen })
  const rider = riders.add({ username: 'ada', instanceId: 'one', actorNr: 2, ftp: 200, workoutId: 7 })
  return { time, voices, riders, rider, tell: (...messages: GroupMessage[]) => messages.forEach((one) => rider.onEventFromThisRider(one)) }
}

const tick = { t: 100, tLP: 70, tRP: 75, tLW: 140, tRW: 150, tm: 0 }
const summary = { sT: 0, eT: 250, aP: 140, aTP: 150, aHR: 130, aC: 90, n: 'Warm Up', i: true, f: false }

test.each([
  ['power in watts', { p: { t: 'w', v: 120 }, sP: 121 }, 40],
  ['power in percent of FTP', { p: { t: '%', v: 50 }, sP: 100 }, 100 / 3],
  ['power by an application that names no unit', { sP: 150 }, 50],
  ['no power', { p: { t: '%', v: null }, sP: null }, null],
] as const)('the right end of a gauge is one and a half times the FTP, with %s', (_what, value, percent) => {
  const { rider, tell } = testRiders()
  tell({ code: Data, value }, { code: Tick, value: tick }, { code: IntervalSummary, value: summary })
  const { smoothedPowerPercent, targetPowerPercent, averageIntervalPowerPercent, inputs } = rider.powerBarViewModel
  expect({ smoothedPowerPercent, targetPowerPercent, showDot: inputs.showDot }).toEqual({
    smoothedPowerPercent: percent === null ? null : expect.closeTo(percent),
    targetPowerPercent: 50,
    showDot: true,
  })
  expect(averageIntervalPowerPercent).toBeCloseTo(140 / 3)
})

test('displayed readings change every 750 ms, however often new ones arrive', () => {
  const { time, rider, riders, tell } = testRiders()
  const shown: unknown[] = []
  const stop = autorun(() => shown.push(rider.power?.v))
  for (let power = 100; power < 110; power++) {
    tell({ code: Data, value: { p: { t: 'w', v: power }, sP: power } })
    time.pass(150)
  }
  stop()
  expect(shown).toEqual([null, 104, 109])
  riders.purge()
  expect(time.waiting).toBe(0)
})

test('the remaining time of an interval is known after its first tick', () => {
  const { rider, tell } = testRiders()
  expect(rider.intervalRemaining).toBe('---')
  tell({ code: IntervalSummary, value: summary }, { code: Tick, value: tick }, { code: Tick, value: null })
  expect({ intervalRemaining: rider.intervalRemaining, target: rider.target, ftpPercent: rider.ftpPercent }).toEqual({
    intervalRemaining: '02:30',
    target: 150,
    ftpPercent: 75,
  })
  tell({ code: IntervalSummary, value: { ...summary, eT: 3700 } })
  expect(rider.intervalRemaining).toBe('1:00:00')
  tell({ code: IntervalSummary, value: null })
  expect(rider.intervalRemaining).toBe('---')
})

test('a rider who finishes a ramp test has the new FTP; the result is shown until the rider stops sharing it', () => {
  const { rider, tell } = testRiders()
  const status = { countdownSeconds: 0, hasCountdownCompletedOnce: true, isCountingDown: false, stage: null }
  tell({ code: Status, value: { ...status, liveFtp: 215 } })
  expect({ ftp: rider.ftp, liveSuggestedFtp: rider.liveSuggestedFtp }).toEqual({ ftp: 200, liveSuggestedFtp: 215 })
  const testResult = { ftp: 220, originalFtp: 200, kg: 70 }
  tell({ code: Status, value: { ...status, testResult } })
  expect(rider).toMatchObject({ ftp: 220, liveSuggestedFtp: null, testResult })
  tell({ code: Status, value: status })
  expect(rider.testResult).toBeNull()
})

test('a duplicate of a rider gets the same messages', () => {
  const { riders, rider, tell } = testRiders()
  const copy = riders.addDebug(1)
  rider.addDuplicatedRider(copy)
  tell({ code: CameraStatus, value: true })
  rider.removeDuplicatedRider(copy)
  tell({ code: CameraStatus, value: false })
  expect([copy.username, copy.isCameraOn, rider.isCameraOn]).toEqual(['Debug User 1', true, false])
})

test("a removed rider's sound is no longer measured", () => {
  const { riders, rider, voices } = testRiders()
  rider.setAudioStream('first voice' as unknown as MediaStream)
  rider.setAudioStream('second voice' as unknown as MediaStream)
  expect(rider.audioGainLevel).toBe(40)
  riders.remove(rider.key)
  expect({ count: riders.count, voices }).toEqual({ count: 0, voices: ['first voice', 'second voice'] })
})
