import { randomUUID } from 'node:crypto'
import { RideStatistics } from '../../../src/domain/rides/ride-statistics'
import { ActivityType, StressEstimateType } from '../../../src/enums/activity'
import { ClientSupportLevel } from '../../../src/enums/services'

export interface Recording {
  seconds: Second[]
  /** Named parts of the recording; the first one is the whole recording. */
  intervals: readonly { start: number; end: number; name: string }[]
}

/**
 * Values for a second of a recorded activity, as the service returns them. Inside rides have km/h and kilometres, all others metres a
 * second and metres.
 */
export interface Second {
  t: number
  /** Cadence in turns of the crank or steps a minute. */
  c: number | null
  /** Distance from the start. */
  d: number
  /** Heart rate in beats a minute. */
  h: number | null
  /** Power in watts. */
  w: number | null
  /** Speed in km/h for inside rides, otherwise in metres a second. */
  s: number
  /** Target power in watts. */
  a?: number
  lat?: number
  lng?: number
  alt?: number
}

/**
 * A part of a made-up activity with constant values: its duration in seconds, then the values. A name begins a new interval, which lasts
 * until the next name.
 */
export type Stretch = readonly [seconds: number, watts: number | null, speed: number, cadence: number, heartRate: number, name?: string]

/** Returns a number around 0 that changes with time. It's added to a value, as no athlete holds one exactly. */
export const waver = (t: number) => 0.6 * Math.sin(t / 3) + 0.4 * Math.sin(t / 17)

/**
 * Makes a recording from parts with constant values, in which the values vary as if a device had measured them. Speeds are in metres a
 * second.
 */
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

/**
 * Averages and sums for a whole recording and for its intervals. They are computed as in the application, which compares them with the
 * recording.
 */
export function summariesOf({ seconds, intervals }: Recording, ftp: number) {
  const nothing = { cadence: null, heartRate: null, power: null, targetPower: null, speed: null }
  const points = seconds.map(({ c, h, w, a = null, s }) => ({ cadence: c, heartRate: h, power: w, targetPower: a, speed: s }))
  const statistics = new RideStatistics({ ftp }, [nothing, ...points])
  return intervals.map(({ start, end, name }) => {
    const { averageWorkoutPower, kJ, iF, ...figures } = statistics.buildSummaryStats(start, Math.min(end, seconds.length))
    return { description: name, typeId: name === 'Workout' ? 0 : 1, ...figures, averageTargetPower: averageWorkoutPower, kj: kJ }
  })
}

/** A ride in the form in which the service stores it. `details` are further fields. */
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

/** Number of seconds of a recording in which the athlete moved. */
export const activeSeconds = (seconds: readonly Second[]) => seconds.filter(({ c, s, w }) => s > 0.1 || c || w).length

/**
 * Adds a place on the map to each second of a recording: a lap from home and back in three bends, over two hills. The distance between two
 * places follows from the speed.
 */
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

/**
 * Metres climbed in a recording. Small rises are ignored, as they may come from the barometer: the limit is 0.5 to 1.5 m and grows with the
 * height of the hills.
 */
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
