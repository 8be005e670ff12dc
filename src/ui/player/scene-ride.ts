import type { CourseInputs } from '../../player/course/course-at-tick'
import { testViewModel } from '../../player/view-model/test-view-model'

const minutes = [
  [0, 10, 50, 75, 'Warmup'],
  [10, 18, 95, 95, 'Threshold 1'],
  [18, 22, 50, 50, 'Recovery'],
  [22, 30, 100, 100, 'Threshold 2'],
  [30, 34, 50, 50, 'Recovery'],
  [34, 42, 105, 105, 'Threshold 3'],
  [42, 50, 60, 40, 'Cooldown'],
] as const

/** Sample workout of 50 minutes with three hard intervals. */
export const sceneCourse: Partial<CourseInputs> = {
  sparsePoints: minutes.flatMap(([from, to, first, last]) => [
    { seconds: from * 60, ftpPercent: first },
    { seconds: to * 60, ftpPercent: last },
  ]),
  intervals: [
    { name: 'Workout', start: 0, end: 3000, isFake: false, isTest: false },
    ...minutes.map(([from, to, , , name]) => ({ name, start: from * 60, end: to * 60, isFake: false, isTest: false })),
  ],
}

/**
 * Creates a real player for tests and sample screens, and simulates the first `seconds` of a ride. The heart rate belt loses its connection
 * for a minute.
 */
export async function sceneRide(seconds: number, screen: Parameters<typeof testViewModel>[0] = {}) {
  const ride = await testViewModel({ ...screen, ride: { ...screen.ride, course: { ...sceneCourse, ...screen.ride?.course } } })
  const { player, pass } = ride
  let heartRate = 95
  const second = () => {
    const tick = (player.tickToDisplay ?? -1) + 1
    const target = player.course?.targetPowerAtTickUnrounded(tick).rightWatts ?? 0
    heartRate += (85 + target / 2.5 - heartRate) / 60
    const wave = Math.sin(tick / 3) + Math.sin(tick / 7.7) + Math.sin(tick / 41)
    const hasBelt = tick < 840 || tick >= 900
    pass(1, {
      instantaneousPower: Math.round(target + 5 * wave),
      cadence: Math.round(88 + 2 * Math.sin(tick / 5) + 3 * Math.sin(tick / 97)),
      heartRate: hasBelt ? Math.round(heartRate) : null,
    })
  }
  const rideOn = (count: number) => {
    for (let ridden = 0; ridden < count; ridden++) second()
  }
  if (seconds > 0) {
    player.countdown.skipCountdown()
    player.play()
    rideOn(seconds)
  }
  return { ...ride, rideOn }
}
