import type { WorkoutRecordRow } from '../../db/tables/rides'
import { EntityStoreService } from '../../members/entity-store'
import type { DomainDbContext } from '../context'
import type { WorkoutRecord } from './workout-record'

/** Rides of the signed-in member, loaded from the database on demand. Screens that need them at once use `WorkoutRecordStore`. */
export class WorkoutRecordService extends EntityStoreService<WorkoutRecordRow, WorkoutRecord> {
  constructor(db: Pick<DomainDbContext, 'workoutRecords'>) {
    super(db.workoutRecords)
  }

  /** The ride that started last, even if it's marked for deletion. */
  async getLatestWorkoutRecord(): Promise<WorkoutRecord | null> {
    await this.load()
    const start = (ride: WorkoutRecord) => Number(ride.storedIn('dateTime'))
    return this.entityList.reduce<WorkoutRecord | null>((latest, ride) => (latest && start(latest) > start(ride) ? latest : ride), null)
  }
}
