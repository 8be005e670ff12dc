import { observable, runInAction } from 'mobx'
import { expect, test } from 'vitest'
import { TestClock } from '../../core/clock'
import { TaggedLogger } from '../../core/logging/tagged-logger'
import { MinimumErgModeDetector, type RiderValues } from './minimum-erg'

/** Each entry has measured values, for how many seconds they are measured, and whether the trainer's target is lowered afterwards. */
type Moment = [seconds: number, power: number | null, speed: number | null, isActive: boolean]

test.each<[string, Moment[]]>([
  [
    'the mode starts when the rider has stopped and the wheel is slow',
    [
      [2, 0, 25, false],
      [60, 0, 10, false],
      [0, 0, 9.9, true],
    ],
  ],
  [
    'the mode starts after 2 s without pedalling on a slow wheel',
    [
      [1.999, 0, 8, false],
      [0.001, 0, 8, true],
    ],
  ],
  [
    'the mode does not start if the rider pedals again in time',
    [
      [1.5, 0, 8, false],
      [1, 120, 8, false],
      [1.9, 0, 8, false],
    ],
  ],
  ['the mode does not start without a measured speed', [[600, 0, null, false]]],
  ['the mode does not start without a measured power', [[600, null, 0, false]]],
  [
    'the mode ends after 2 s of continuous pedalling',
    [
      [2, 0, 8, true],
      [1.9, 150, 8, true],
      [1, 0, 8, true],
      [1.9, 150, 8, true],
      [0.1, 150, 8, false],
    ],
  ],
  [
    'the mode also ends when the wheel is fast',
    [
      [2, 0, 8, true],
      [2, 0, 12, false],
    ],
  ],
  [
    'the mode pauses after 2 minutes',
    [
      [2, 0, 0, true],
      [119.9, 0, 0, true],
      [0.1, 0, 0, false],
      [2, 0, 0, true],
    ],
  ],
])('%s', (_, moments) => {
  const { rider, clock, detector } = monitor()
  for (const [seconds, power, speed, isActive] of moments) {
    runInAction(() => Object.assign(rider, { power, speed }))
    clock.pass(1000 * seconds)
    expect(detector.isMinimumErgModeActive).toBe(isActive)
  }
})

test('stopping the monitoring ends the mode and cancels all timers, even if it was started several times', () => {
  const { rider, clock, detector } = monitor()
  detector.startMonitoring()
  runInAction(() => Object.assign(rider, { power: 0, speed: 0 }))
  clock.pass(2000)
  expect(detector.isMinimumErgModeActive).toBe(true)
  detector.stopMonitoring()
  expect({ isMinimumErgModeActive: detector.isMinimumErgModeActive, waiting: clock.waiting }).toEqual({
    isMinimumErgModeActive: false,
    waiting: 0,
  })
  clock.pass(600_000)
  expect(detector.isMinimumErgModeActive).toBe(false)
})

function monitor() {
  const rider: RiderValues = observable({ power: 200, speed: 30 })
  const clock = new TestClock()
  const detector = new MinimumErgModeDetector(rider, clock, new TaggedLogger('MinimumErgModeDetector', { log() {} }))
  detector.startMonitoring()
  return { rider, clock, detector }
}
