import { expect, test } from 'vitest'
import { calculateFtpFromNonRampTest, calculateRampTestFtp, RampTestFtpTracker } from './ftp-tests'

const ridden = (...stretches: (readonly [seconds: number, power: number | null])[]) =>
  stretches.flatMap(([seconds, power]) => Array.from({ length: seconds }, () => power)).map((power, ticks) => ({ ticks, power }))

test.each([
  ['a second too short', 200, ridden([479, 250]), -1],
  ['one power throughout', 200, ridden([480, 250]), 188],
  // In this ramp test the rider's power in the last five minutes averages 300 W.
  ['a hard last minute counts in part', 250, ridden([300, 100], [240, 275], [60, 400]), 265],
  ['the first minute after the warmup is the best', 250, ridden([300, 200], [60, 300], [200, 100]), 200],
  ['silent sensors count as nothing', 200, ridden([480, null]), 0],
])('the FTP of a ramp test: %s', (_, basedOn, ticks, ftp) => {
  expect(calculateRampTestFtp(basedOn, ticks)).toBe(ftp)
})

test('the FTP that a ramp test would give is known in each second, until the rider has answered the offer', () => {
  const all = ridden([300, 150], [120, 200], [120, 330], [60, 0], [60, 340])
  const ticks = all.slice(0, 470)
  const tracker = new RampTestFtpTracker()
  const next = () => {
    ticks.push(all[ticks.length]!)
    tracker.onTick(ticks, 200)
    return tracker.suggestedFtp ?? -1
  }
  const shown = Array.from({ length: 100 }, next)
  expect(shown).toEqual(shown.map((_, index) => calculateRampTestFtp(200, all.slice(0, 471 + index))))
  // After a rewind, seconds are replaced.
  ticks.splice(500, 70)
  expect(next()).toBe(calculateRampTestFtp(200, all.slice(0, 501)))
  tracker.setFinalFtp(260)
  expect(next()).toBe(260)
})

test.each([
  ['two tests', [300, 310], 0.95, 289],
  ['one without power', [300, null], 0.95, null],
  ['no multiplier', [300, 310], 0, null],
])('the FTP of other tests: %s', (_, [first, second], multiplier, ftp) => {
  const ticks = ridden([60, 100], [60, first!], [60, 100], [60, second!], [60, 900])
  const intervals = [60, 180].map((start) => ({ start, end: start + 60 }))
  expect(calculateFtpFromNonRampTest(multiplier, intervals, ticks).ftp).toBe(ftp)
})
