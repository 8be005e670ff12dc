import { ActivitiesEndpoint } from '../../api/endpoints/activities'
import { TaggedLoggerFactory } from '../../core/logging/tagged-logger'
import type { DbConnection } from '../../db/connection'
import { type ActivityRow, activity } from '../../db/tables/activities'
import { RideStorage } from '../../domain/rides/ride-storage'
import { activityFields, cyclingActivityFromRecord, runDataOf, runningActivityFromRecord } from '../../domain/web-records/activities'
import { camelCase } from '../../domain/web-records/fields'
import { imagesOutdated, rideDataOf } from '../../domain/web-records/ride-data'
import { ActivityType } from '../../enums/activity'
import type { RunContext } from '../actions/run'
import type { SyncEntityDefinition, WebRecord } from './entity-definition'

/**
 * Highest number of points that an activity's recorded data may have. Larger data isn't fetched, except for runs, as it could fill the
 * memory.
 */
const mostPoints = 1500

/** Activities other than rides, such as runs. Rides are synchronised with the table WorkoutRecord, which also has their files. */
export const activities: SyncEntityDefinition<ActivityRow> = {
  table: activity,
  endpoint: ({ httpClient }) => new ActivitiesEndpoint(httpClient),
  fields: activityFields,
  constants: { isDeleted: false, isStable: true },
  async attach(record, row, context, transaction) {
    const log = context.container.get(TaggedLoggerFactory).makeTaggedLogger('SyncCommand')
    const countOf = (list: string): number => record.data?.[list]?.length ?? 0
    const points = countOf('workoutDataPoints')
    const counts = `${points} points, ${countOf('workoutFilePoints')} file points, ${countOf('extendIntervals')} extend intervals`
    if (points > mostPoints && record.type !== ActivityType.Running) {
      log.log(`Activity ${record.id} EXCEEDS ULTRA-EXTREME limits (${counts}) - EMERGENCY FALLBACK`)
      return undefined
    }
    try {
      return await sports[record.type as ActivityType]?.(record, context, transaction)
    } catch (error) {
      log.log(`Critical error processing activity ${record.id}:`, error)
      // If the recorded data can't be stored, the activity is stored without it. Its time is set a second back, so that the next sync
      // fetches it again.
      return { updated: row.updated!.minus({ seconds: 1 }) }
    }
  },
  detach: (ids, { container }, transaction) => container.get(RideStorage).removeFiles(ids, transaction),
  leftOut: 'SELECT id FROM WorkoutRecord WHERE memberId = ?',
  columns: ['isDeleted', 'isSynchronized'],
  // This table also has rows for rides that the web service doesn't know yet. They are left out.
  isEligible: ({ isDeleted, isSynchronized }) => isSynchronized && !isDeleted,
  isCalendarRelated: true,
  batchesPerSavedPublish: 2,
  prime: { stubs: 'activities', date: 'dateTime' },
}

type AttachSport = (record: WebRecord, context: RunContext, transaction: DbConnection) => Promise<Partial<ActivityRow> | undefined>

const sports: Partial<Record<ActivityType, AttachSport>> = {
  async [ActivityType.Cycling](record, { container, dbContext }, transaction) {
    const data = rideDataOf(record, camelCase)
    if (data) await container.get(RideStorage).receiveActivity(record.id, data)
    const row = { ...cyclingActivityFromRecord(record), ...(data && { imagesLastGenerated: imagesOutdated }) }
    await dbContext.cyclingActivities.repository.on(transaction).upsert(row)
    return undefined
  },
  async [ActivityType.Running](record, { container, dbContext }, transaction) {
    const data = runDataOf(record)
    if (data) await container.get(RideStorage).receiveActivity(record.id, data)
    await dbContext.runningActivities.repository.on(transaction).upsert(runningActivityFromRecord(record))
    return data && { imagesLastGenerated: imagesOutdated }
  },
}
