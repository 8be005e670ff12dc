import { randomUUID } from 'node:crypto'
import { RideStatistics } from '../../../src/domain/rides/ride-statistics'
import { ActivityType, StressEstimateType } from '../../../src/enums/activity'
import { ClientSupportLevel } from '../../../src/enums/services'

export interface Recording {
  seconds: Second[]
  /** The first is the whole. */
  intervals: readonly { start: number; end: number; name: string }[]
}

/** A second as the service gives it back. Rides made inside have km/h and kilometres, all others metres a second and metres. */
export interface Second {
  t: number
  /** Cadence. */
  c: number | null
  /** Distance so far. */
  d: number
  /** Heart rate. */
  h: number | null
  /** Power. */
  w: number | null
  /** Speed. */
  s: number
  /** Target power. */
  a?: number
  lat?: number
  lng?: number
  alt?: number
}

/** So many seconds in which a rider, runner or swimmer goes on in one way. A name begins an interval, which lasts until the next. */
export type Stretch = readonly [seconds: number, watts: number | null, speed: number, cadence: number, heartRate: number, name?: string]

/** Nobody holds a figure exactly: some up and down, in waves that don't repeat soon. */
export const waver = (t: number) => 0.6 * Math.sin(t / 3) + 0.4 * Math.sin(t / 17)

/** What a device would have recorded. Speeds are metres a second. */
export function record(stretches: readonly Stretch[]): Recording {
  const seconds: Second[] = []
  const intervals: { start: number; end: number; name: string }[] = []
  let heartRate = 80
  let distance = 0
  for (const [length, watts, speed, cadence, heartRateGoal, name] of stretches) {
    if (name) intervals.push({ start: seconds.length, end: seconds.length, name })
    for (let second = 0; second < length; second++) {
      const wave = waver(seconds.length)
      const now = Math.round(speed * (1 + wave / 20) * 100) / 100
      heartRate += (heartRateGoal - heartRate) / 40
      distance += now
      seconds.push({
        t: seconds.length + 1,
        d: Math.round(distance * 10) / 10,
        h: Math.round(heartRate),
        s: now,
        c: cadence && Math.round(cadence + 2 * wave),
        w: watts && Math.round(watts + 12 * wave),
      })
    }
    if (intervals.length) intervals.at(-1)!.end = seconds.length
  }
  return { seconds, intervals: [{ start: 0, end: seconds.length, name: 'Workout' }, ...intervals] }
}

/** Figures of a whole recording and of its intervals, by the rules of the applications, so that rows and files agree. */
export function summariesOf({ seconds, intervals }: Recording, ftp: number) {
  const nothing = { cadence: null, heartRate: null, power: null, targetPower: null, speed: null }
  const points = seconds.map(({ c, h, w, a = null, s }) => ({ cadence: c, heartRate: h, power: w, targetPower: a, speed: s }))
  const statistics = new RideStatistics({ ftp }, [nothing, ...points])
  return intervals.map(({ start, end, name }) => {
    const { averageWorkoutPower, kJ, iF, ...figures } = statistics.buildSummaryStats(start, Math.min(end, seconds.length))
    return { description: name, typeId: name === 'Workout' ? 0 : 1, ...figures, averageTargetPower: averageWorkoutPower, kj: kJ }
  })
}

/** A ride as the service keeps it. `details` are fields of its record. */
export function rideRow(recording: Recording, details: { ftp: number; dateTime: string; distance: number; [field: string]: unknown }) {
  const { seconds } = recording
  const intervals = summariesOf(recording, details.ftp)
  const { averagePower, normalizedPower, kj, tss } = intervals[0]!
  return {
    id: randomUUID(),
    workoutId: null,
    activityType: ActivityType.Cycling,
    clientSupportLevel: ClientSupportLevel.CanUseAiFtpV2,
    appVersion: '',
    os: '',
    duration: seconds.length,
    activeDuration: activeSeconds(seconds),
    averagePower,
    normalizedPower,
    kj,
    tss,
    originalFtp: details.ftp,
    postRideFtp: 0,
    recommendedFtp: 0,
    notes: '',
    powerSource: null,
    groupWorkoutSessionId: null,
    isManualMatch: false,
    outsideInfo: null,
    stressEstimateType: StressEstimateType.None,
    stressEstimateValue: null,
    useInTssScore: true,
    excludeFromPRs: false,
    excludeFromAiFtp: false,
    excludeFromProgressionHistory: false,
    ...details,
    intervals,
    data: { workoutFilePoints: [] as object[], extendIntervals: [], workoutDataPoints: seconds },
  }
}

/** Seconds in which something moved. */
export const activeSeconds = (seconds: readonly Second[]) => seconds.filter(({ c, s, w }) => s > 0.1 || c || w).length

/** A lap from home and back in three bends, over two hills. Each second lies as far from the last one as it was fast. */
export function onLap(seconds: readonly Second[]): Second[] {
  const home = { lat: 52.4, lng: 0.26 }
  const metresPerDegree = 111_320
  const length = seconds.at(-1)!.d
  let east = 0
  let north = 0
  return seconds.map((second) => {
    const part = (2 * Math.PI * second.d) / length
    const heading = part + 0.9 * Math.sin(3 * part)
    east += second.s * Math.sin(heading)
    north += second.s * Math.cos(heading)
    const degrees = (value: number) => Math.round(value * 1e6) / 1e6
    return {
      ...second,
      lat: degrees(home.lat + north / metresPerDegree),
      lng: degrees(home.lng + east / metresPerDegree / Math.cos((home.lat * Math.PI) / 180)),
      alt: Math.round(10 * (12 + 30 * (1 - Math.cos(2 * part)))) / 10,
    }
  })
}

/** Metres climbed. Less than half a metre to one and a half, by the height of the hills, may be the barometer's own. */
export function climbOf(seconds: readonly Second[]): number {
  const altitudes = seconds.map(({ alt = 0 }) => alt)
  const height = Math.max(...altitudes) - Math.min(...altitudes)
  const least = 0.5 + (Math.max(5, Math.min(height, 50)) - 5) / 45
  let climb = 0
  let last = altitudes[0]!
  for (const altitude of altitudes) {
    if (Math.abs(altitude - last) < least) continue
    climb += Math.max(0, altitude - last)
    last = altitude
  }
  return Math.round(climb * 10) / 10
}
