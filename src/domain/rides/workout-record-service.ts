import { DateTime } from 'luxon'
import type { WorkoutRecord as WorkoutRecordRow } from '../../db/tables/rides'
import { EntityStoreService } from '../../members/entity-store'
import type { SyncRequests } from '../../members/sync-requests'
import type { DomainDbContext } from '../context'
import type { WorkoutRecord } from './workout-record'

/** The member's rides, for those who can wait for them. */
export class WorkoutRecordService extends EntityStoreService<WorkoutRecordRow, WorkoutRecord> {
  constructor(
    db: Pick<DomainDbContext, 'workoutRecords'>,
    private readonly syncService: Pick<SyncRequests, 'resyncRide'>,
  ) {
    super(db.workoutRecords)
  }

  /** By its start. One that is marked for deletion counts, too. */
  async getLatestWorkoutRecord(): Promise<WorkoutRecord | null> {
    await this.load()
    const start = (ride: WorkoutRecord) => Number(ride.storedIn('dateTime'))
    return this.entityList.reduce<WorkoutRecord | null>((latest, ride) => (latest && start(latest) > start(ride) ? latest : ride), null)
  }

  /** With `resync` the web service gets the changed ride, too. A ride that doesn't exist stays so. */
  async updateWorkoutRecordProps(rideId: string, changes: Partial<WorkoutRecordRow>, resync = false): Promise<void> {
    if (!(await this.get(rideId))) return
    const written = { ...changes, id: rideId, updated: changes.updated ?? DateTime.utc() }
    if (!(await this.set.update(written))) throw new Error(`Ride ${rideId} could not be changed: it's gone`)
    if (resync) await this.syncService.resyncRide(rideId)
  }
}
