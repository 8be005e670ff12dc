/*
 * Checks the simulated rider with a clock that moves only when a test moves it, so that ramps and
 * turn times come out as exact numbers.
 */
import { expect, test } from 'vitest'
import { Rider } from './rider'

function startRider() {
  let now = 5000
  const rider = new Rider(() => now)
  const after = (seconds: number) => {
    now += seconds * 1000
    return rider.ride()
  }
  return { rider, after }
}

test("power reaches the trainer's target within two seconds, and the heart rate follows slowly", () => {
  const { rider, after } = startRider()
  const before = after(300)
  rider.load = { watts: 250 }
  // The steps add up to 0, 0.75 and 2 s after the new target. Half of the 1.5 s ramp gives 150 +
  // 100 * 0.5 = 200.
  const powers = [after(0), after(0.75), after(1.25)].map(({ power }) => power)
  expect(powers).toEqual([150, 200, 250])
  const soon = after(0).heartRate
  expect(soon - before.heartRate).toBeGreaterThan(0)
  expect(soon - before.heartRate).toBeLessThan(5)
  expect(after(300).heartRate).toBeCloseTo(170, 0)

  rider.load = { resistance: 0.5 }
  expect(after(2).power).toBe(280)
})

test('turns are counted with the time of the last one, which stands still when the rider stops', () => {
  const { rider, after } = startRider()
  const first = after(60.1).crank
  const second = after(0.6).crank
  // At 1.5 turns a second, 60.1 s make 90.15 turns and 60.7 s make 91.05.
  expect([first.count, second.count]).toEqual([90, 91])
  expect(second.at - first.at).toBeCloseTo(60 / 90)

  const { wheel } = rider.ride()
  rider.isPedalling = false
  const rolling = after(1)
  expect(rolling).toMatchObject({ cadence: 0, power: 0, crank: second })
  expect(rolling.speed).toBeGreaterThan(20)
  expect(rolling.wheel.count).toBeGreaterThan(wheel.count)
  expect(after(20).speed).toBe(0)

  rider.isPedalling = true
  expect(after(2)).toMatchObject({ cadence: 90, power: 150 })
})
