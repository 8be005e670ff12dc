import type { DbSet } from '../db/sets'
import type { PlannedActivityMetricRow } from '../db/tables/planning'
import { ActivityMetricType } from '../enums/activity'

/** Number of sets of strength exercises that are planned for each region of the body. */
export interface WorkingSets {
  core: number
  full: number
  lower: number
  upper: number
}

/** Numbers of strength training sets in the format of the web service. The keys are its numbers for the regions of the body. */
export type MetricValues = Partial<Record<ActivityMetricType, number>>

const types: Readonly<Record<keyof WorkingSets, ActivityMetricType>> = {
  core: ActivityMetricType.WorkingSetsCore,
  full: ActivityMetricType.WorkingSetsFullBody,
  lower: ActivityMetricType.WorkingSetsLowerBody,
  upper: ActivityMetricType.WorkingSetsUpperBody,
}
const regions = Object.keys(types) as (keyof WorkingSets)[]

export const workingSetsOf = (values: MetricValues): WorkingSets =>
  Object.fromEntries(regions.map((region) => [region, values[types[region]] ?? 0])) as unknown as WorkingSets

export const metricValuesOf = (sets: Partial<WorkingSets>): MetricValues =>
  Object.fromEntries(regions.map((region) => [types[region], sets[region]]))

export const totalOf = (sets: Partial<WorkingSets> | null): number => regions.reduce((sum, region) => sum + (sets?.[region] ?? 0), 0)

/** Stores how many sets of strength exercises the web service has recorded for a planned activity. Each region of the body has one row. */
export async function storeWorkingSets(
  set: DbSet<PlannedActivityMetricRow>,
  plannedActivityId: string,
  answered: readonly Omit<PlannedActivityMetricRow, 'plannedActivityId'>[],
): Promise<void> {
  const metrics = answered.filter(({ type }) => Object.values(types).includes(type))
  const before = await set.where((row) => row.plannedActivityId.is(plannedActivityId)).toArrayAsync()
  await set.upsertBatch(metrics.map((metric) => ({ ...metric, plannedActivityId })))
  const replaced = before.filter((old) => metrics.some(({ id, type }) => type === old.type && id !== old.id))
  await set.deleteByIdBatch(replaced.map(({ id }) => id))
}
