import { Duration } from 'luxon'
import type { CyclingActivityRow, RunningActivityRow } from '../../db/tables/activities'
import type { RideFileContent } from '../rides/file/ride-file'
import { camelCase, into, moment, orElse, readRecord, same, type WebField, type WebFields } from './fields'
import { outsideInfoOf, secondsOf, sensorsOf } from './ride-data'

type WebRecord = Readonly<Record<string, any>>

/** Converts a duration from the web service, which sends seconds. `missing` replaces null. */
const seconds = (missing: number | null): WebField => ({
  read: (value = missing) => ((value ?? missing) === null ? null : Duration.fromMillis(1000 * (value ?? missing))),
})

/** Fields that the web service sends for activities of every sport. */
export const activityFields: WebFields = {
  id: same,
  clientSupportLevel: same,
  dateTime: moment,
  duration: seconds(0),
  externalName: same,
  externalSource: same,
  isExternal: orElse(false),
  isManualMatch: orElse(false),
  notes: same,
  stressEstimateType: into('stressType'),
  stressEstimateValue: into('stressValue'),
  type: same,
  updated: moment,
  useInTssScore: same,
  weight: same,
}

const cyclingFields: WebFields = {
  id: same,
  activeDuration: seconds(null),
  appVersion: same,
  averagePower: same,
  distance: same,
  duration: seconds(0),
  excludeFromAiFtp: orElse(false),
  excludeFromPRs: orElse(false),
  excludeFromProgressionHistory: orElse(false),
  ftp: same,
  groupWorkoutSessionId: same,
  kj: same,
  normalizedPower: same,
  originalFtp: same,
  os: same,
  postRideFtp: same,
  powerSource: same,
  recommendedFtp: same,
  stressEstimateType: same,
  stressEstimateValue: same,
  tss: same,
  useInTssScore: orElse(true),
  workoutId: same,
}

const runningFields: WebFields = {
  id: same,
  activeDuration: seconds(0),
  averagePower: same,
  averageSpeed: same,
  distance: same,
  duration: seconds(0),
  effectivePowerTicks: same,
  elevationGain: same,
  excludeFromPersonalRecords: orElse(false),
  excludeFromRankings: orElse(false),
  kj: same,
  maximumPower: same,
  maximumSpeed: same,
  normalizedPower: same,
  powerSource: same,
  startLocation: same,
  stressEstimateType: same,
  stressEstimateValue: same,
  useInTssScore: orElse(false),
}

export const cyclingActivityFromRecord = (record: WebRecord): Partial<CyclingActivityRow> => ({
  ...readRecord<CyclingActivityRow>(cyclingFields, record),
  ...outsideInfoOf(record, camelCase),
  ...sensorsOf(record, camelCase),
  imagesLastGenerated: null,
})

export const runningActivityFromRecord = (record: WebRecord): Partial<RunningActivityRow> =>
  readRecord<RunningActivityRow>(runningFields, record)

/** Converts the seconds of a run from the web service into the content of its file. Undefined if the service only sent a summary. */
export function runDataOf({ data, intervals }: WebRecord): RideFileContent | undefined {
  if (!data || !intervals) return undefined
  const points = secondsOf(data.workoutDataPoints ?? [], camelCase)
  return { intervalData: intervals, workoutData: points.map((second) => ({ ...second, targetPower: null })) }
}
