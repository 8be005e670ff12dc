import type { WorkoutRecordRow } from '../../db/tables/rides'
import { EntityStoreService } from '../../members/entity-store'
import type { DomainDbContext } from '../context'
import type { WorkoutRecord } from './workout-record'

/** The member's rides, for those who can wait for them. */
export class WorkoutRecordService extends EntityStoreService<WorkoutRecordRow, WorkoutRecord> {
  constructor(db: Pick<DomainDbContext, 'workoutRecords'>) {
    super(db.workoutRecords)
  }

  /** By its start. One that is marked for deletion counts, too. */
  async getLatestWorkoutRecord(): Promise<WorkoutRecord | null> {
    await this.load()
    const start = (ride: WorkoutRecord) => Number(ride.storedIn('dateTime'))
    return this.entityList.reduce<WorkoutRecord | null>((latest, ride) => (latest && start(latest) > start(ride) ? latest : ride), null)
  }
}
