import type { DeviceState } from '../devices/model/active-device-subject'
import type { CourseAtTick } from './course/course-at-tick'
import type { PlayedTick } from './player-core'

export interface MockRideOptions {
  /** Power of the simulated rider, as a factor of the target power. */
  multiplier: number
  /** Length of a pause in the middle of the simulated ride, in seconds. */
  pauseGapSeconds: number
}

/**
 * For developers: simulates a ride of the whole workout in a moment, so that there is one to look at. It ends at the time `now`. Does
 * nothing for ramp tests and workouts without target power.
 */
export function generateMockRide(
  course: CourseAtTick,
  { multiplier, pauseGapSeconds }: MockRideOptions,
  now: number,
  play: (tick: PlayedTick) => void,
) {
  const { lastTick, isRampTest, isFreeRide } = course
  if (lastTick === undefined || isRampTest || isFreeRide) return
  const gap = 1000 * Math.max(0, Number.isFinite(pauseGapSeconds) ? pauseGapSeconds : 0)
  const start = now - 1000 * lastTick - gap
  for (let tick = 0; tick <= lastTick; tick++) {
    const power = (course.targetPowerAtTickUnrounded(tick).leftWatts ?? 0) * multiplier
    const timestamp = new Date(start + 1000 * tick + (tick > Math.floor(lastTick / 2) ? gap : 0))
    play({ tick, deviceState: mockDeviceState(power), timestamp })
  }
}

const mockDeviceState = (power: number): DeviceState => ({
  cadence: 90,
  heartRate: 120,
  smoothedPower: power,
  instantaneousPower: power,
  speed: null,
  isPowerAvailable: true,
  isPedalingAvailable: true,
  powerSource: { id: 'mock-power', name: 'Mock Power', kind: 'powerMeter' },
})
