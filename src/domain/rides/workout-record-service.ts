import type { WorkoutRecordRow } from '../../db/tables/rides'
import { EntityStoreService } from '../../members/entity-store'
import type { DomainDbContext } from '../context'
import type { WorkoutRecord } from './workout-record'

/** Rides of the signed-in member, read from the database when they are needed. Screens that can't wait use `WorkoutRecordStore`. */
export class WorkoutRecordService extends EntityStoreService<WorkoutRecordRow, WorkoutRecord> {
  constructor(db: Pick<DomainDbContext, 'workoutRecords'>) {
    super(db.workoutRecords)
  }

  /** The member's ride with the latest start, even if it's marked for deletion. */
  async getLatestWorkoutRecord(): Promise<WorkoutRecord | null> {
    await this.load()
    const start = (ride: WorkoutRecord) => Number(ride.storedIn('dateTime'))
    return this.entityList.reduce<WorkoutRecord | null>((latest, ride) => (latest && start(latest) > start(ride) ? latest : ride), null)
  }
}
