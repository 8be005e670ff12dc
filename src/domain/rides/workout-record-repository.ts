import { DateTime } from 'luxon'
import type { TaggedLogger } from '../../core/logging/tagged-logger'
import type { EntityChangeManager } from '../../db/changes'
import type { DbConnection } from '../../db/connection'
import { repositoryOf } from '../../db/repositories'
import { type WorkoutRecordRow, workoutRecord } from '../../db/tables/rides'
import type { MemberSettingRepository } from '../../members/member-setting-repository'

/** The changed columns of a ride's database row. */
export type RideChanges = Partial<WorkoutRecordRow> & Pick<WorkoutRecordRow, 'id' | 'updated'>

/** Database rows of the rides of all members who use this computer. */
export class WorkoutRecordRepository extends repositoryOf(workoutRecord) {
  constructor(
    connection: DbConnection,
    entityChangeManager: EntityChangeManager,
    private readonly settings: MemberSettingRepository,
    private readonly log: TaggedLogger,
  ) {
    super(connection, entityChangeManager)
  }

  /**
   * Saves a completed ride and deletes the offer to resume it after a crash. Both happen in one transaction, so that there is always
   * exactly one of the two.
   */
  async saveCompletedPlayerRide(ride: WorkoutRecordRow, source?: string): Promise<void> {
    if (!ride.isStable) throw new Error('A completed player ride must be stable')
    await this.connection.transaction(async (transaction) => {
      await this.settings.on(transaction).clearCrashedRide(ride.id, ride.memberId)
      if (!(await this.on(transaction).save(ride, source))) throw new Error(`Failed to save completed player ride ${ride.id}`)
    })
  }

  /** Rides that are being recorded, or were when the application crashed. */
  unstableRidesForAllMembers(): Promise<WorkoutRecordRow[]> {
    return this.all({ filter: { isStable: false } })
  }

  async updateFtp(rideId: string, ftp: number, source?: string): Promise<RideChanges> {
    const details = JSON.stringify({ rideGuid: rideId, newFtp: ftp })
    this.log.logWithoutIndexing(`Updating WorkoutRecord FTP. ${details}`)
    if (ftp <= 0) this.log.logWithIndexing(`updateFtp FTP appears invalid. ${details}`)
    const changes = await this.change(rideId, { ftp }, source)
    if (!changes) throw new Error(`Failed to update WorkoutRecord FTP. ${details}`)
    this.log.logWithoutIndexing(`Updated WorkoutRecord FTP. ${details}`)
    return changes
  }

  /**
   * Marks a ride as deleted. The next exchange with the web service deletes it there, and then here. Returns null if there is no such ride.
   */
  markForDeletion(rideId: string, source?: string): Promise<RideChanges | null> {
    this.log.logWithoutIndexing(`Marking WorkoutRecord for deletion. ${rideId}`)
    return this.change(rideId, { isDeleted: true, isSynchronized: false }, source)
  }

  /**
   * Marks a ride as being recorded, so that it isn't synchronised. That doesn't count as a change of the ride: a rider who resumes it and leaves
   * without riding would otherwise replace what was changed elsewhere, such as notes written on the phone. Returns false if there is no such
   * ride.
   */
  markInUse(rideId: string, source?: string): Promise<boolean> {
    this.log.logWithoutIndexing(`Marking WorkoutRecord in use. ${rideId}`)
    return this.update({ id: rideId, isStable: false }, source)
  }

  /** Ends the mark of `markInUse`. */
  markNotInUse(rideId: string, source?: string): Promise<boolean> {
    this.log.logWithoutIndexing(`Marking WorkoutRecord not in use. ${rideId}`)
    return this.update({ id: rideId, isStable: true }, source)
  }

  /** A write to the database succeeded if it changed at least one row. There may be more, as triggers can write to other tables as well. */
  override wasMutationSuccessful(rowsAffected: number): boolean {
    return rowsAffected >= 1
  }

  private async change(id: string, changes: Partial<WorkoutRecordRow>, source?: string): Promise<RideChanges | null> {
    const all = { id, ...changes, updated: DateTime.utc() }
    return (await this.update(all, source)) ? all : null
  }
}
