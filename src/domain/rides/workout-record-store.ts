import type { WorkoutRecordRow } from '../../db/tables/rides'
import type { DomainDbContext } from '../context'
import { WindowStore } from '../window-store'
import type { WorkoutRecord } from './workout-record'
import type { WorkoutRecordRepository } from './workout-record-repository'

/** Rides of the signed-in member for the screens of the main window, which can't wait for the database. */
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

  /** Writes the changed columns of a ride to the database, or all columns of a new ride. */
  async save(ride: WorkoutRecord): Promise<void> {
    await this.set.save(ride)
  }

  /** Saves a completed ride and deletes the offer to resume it after a crash. */
  async saveCompletedPlayerRide(ride: WorkoutRecord): Promise<void> {
    await this.set.saveWith([ride], () => this.repository.saveCompletedPlayerRide(ride.edited))
  }

  /** Changes only the given columns of a ride. Returns false if there is no such ride. */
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
