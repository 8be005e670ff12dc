import { Duration } from 'luxon'
import { into, moment, same, type WebFields } from './fields'

type WebRecord = Readonly<Record<string, any>>

const renamed = (rename: (item: any) => WebRecord) => ({ read: (items: WebRecord[] | null) => items?.map(rename) })

/** How the web service sends a training plan. Some fields in its lists of activities and weeks have other names in our database. */
export const planFields: WebFields = {
  id: same,
  color: same,
  description: same,
  isTriathlonPlan: same,
  lastUpdate: into('updated', moment),
  mastersEquivalentId: same,
  name: same,
  planActivities: renamed(({ planItemId, activityType, duration, ...item }) => ({
    ...item,
    id: planItemId,
    type: activityType,
    _duration: duration,
  })),
  planCategoryId: into('categoryId'),
  shortName: same,
  sortOrder: same,
  totalDuration: { read: (milliseconds) => (milliseconds === null ? undefined : Duration.fromMillis(milliseconds)) },
  totalTss: same,
  weeks: renamed(({ planWeekId, ...week }) => ({ ...week, id: planWeekId })),
  workouts: renamed((workout) => workout),
}
