import type { WorkoutRecordRow } from '../../db/tables/rides'
import type { DomainDbContext } from '../context'
import { WindowStore } from '../window-store'
import type { WorkoutRecord } from './workout-record'
import type { WorkoutRecordRepository } from './workout-record-repository'

/** The member's rides, for the screens of the main window. */
export class WorkoutRecordStore extends WindowStore<WorkoutRecordRow, WorkoutRecord> {
  constructor(
    db: Pick<DomainDbContext, 'workoutRecords'>,
    private readonly repository: WorkoutRecordRepository,
  ) {
    super(db.workoutRecords)
  }

  async findRow(rideId: string): Promise<WorkoutRecordRow | null> {
    return (await this.set.get(rideId))?.row ?? null
  }

  /** Writes what was edited, and a new ride as a whole. */
  async save(ride: WorkoutRecord): Promise<void> {
    await this.set.save(ride)
  }

  /** Together with the end of the offer to resume it. All of the ride is written: it must be there afterwards. */
  async saveCompletedPlayerRide(ride: WorkoutRecord): Promise<void> {
    await this.set.saveWith([ride], () => this.repository.saveCompletedPlayerRide(ride.edited))
  }

  /** Changes these columns and no others. False when there's no such ride. */
  updateRow(changes: Partial<WorkoutRecordRow> & Pick<WorkoutRecordRow, 'id'>): Promise<boolean> {
    return this.set.update(changes)
  }

  async updateFtp(rideId: string, ftp: number): Promise<void> {
    await this.#write(this.repository.updateFtp(rideId, ftp))
  }

  async markForDeletion(rideId: string): Promise<void> {
    await this.#write(this.repository.markForDeletion(rideId))
  }

  async markInUse(rideId: string): Promise<void> {
    await this.#write(this.repository.markInUse(rideId))
  }

  async markNotInUse(rideId: string): Promise<void> {
    await this.#write(this.repository.markNotInUse(rideId))
  }

  async #write(write: Promise<unknown>) {
    await write
    await this.set.upToDate()
  }
}
