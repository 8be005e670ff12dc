import type { MessageBus } from '../../core/bus/message-bus'
import type { TaggedLogger } from '../../core/logging/tagged-logger'
import type { SignedInMember } from '../../db/context'
import type { WorkoutRecord as WorkoutRecordRow } from '../../db/tables/rides'
import type { DomainDbContext } from '../context'
import { WindowStore } from '../window-store'
import { type RideRelations, WorkoutRecord } from './workout-record'
import type { RideChanges, WorkoutRecordRepository } from './workout-record-repository'

/** The member's rides, for the screens of the main window. */
export class WorkoutRecordStore extends WindowStore<WorkoutRecordRow, WorkoutRecord> {
  constructor(
    db: Pick<DomainDbContext, 'workoutRecords'>,
    members: SignedInMember,
    bus: MessageBus,
    private readonly repository: WorkoutRecordRepository,
    private readonly relations: RideRelations,
    private readonly log: TaggedLogger,
  ) {
    super(db.workoutRecords, members, bus, 'workout records')
  }

  async findRow(rideId: string): Promise<WorkoutRecordRow | null> {
    return (await this.set.get(rideId))?.row ?? null
  }

  async save(ride: WorkoutRecord): Promise<void> {
    await this.#save(ride, (row) => this.repository.save(row, this.identifier))
  }

  /** Together with the end of the offer to resume it. */
  async saveCompletedPlayerRide(ride: WorkoutRecord): Promise<void> {
    await this.#save(ride, (row) => this.repository.saveCompletedPlayerRide(row, this.identifier))
  }

  /** Shows changes that somebody else will save. Older ones than the ride has are refused. */
  applyProps(ride: WorkoutRecord, changes: Partial<WorkoutRecordRow>) {
    const [ours, theirs] = [ride.updated.startOf('second'), changes.updated]
    if (!theirs || ours <= theirs) return ride.assign(changes)
    const times = `${ride.updated.toISO()} ${theirs.toISO()}`
    this.log.logWithoutIndexing(`WorkoutRecordStore - in memory copy is newer than source ${ride.id} ${times}`)
  }

  async updateFtp(rideId: string, ftp: number): Promise<void> {
    this.#show(await this.repository.updateFtp(rideId, ftp, this.identifier))
  }

  async markForDeletion(rideId: string): Promise<void> {
    this.#show(await this.repository.markForDeletion(rideId, this.identifier))
  }

  async markInUse(rideId: string): Promise<void> {
    this.#show(await this.repository.markInUse(rideId, this.identifier))
  }

  async markNotInUse(rideId: string): Promise<void> {
    this.#show(await this.repository.markNotInUse(rideId, this.identifier))
  }

  protected override hold(row: WorkoutRecordRow, held = new WorkoutRecord(row, this.relations)): WorkoutRecord {
    held.assign(row)
    return held
  }

  #show(changes: RideChanges | null) {
    if (changes) this.byId.get(changes.id)?.assign(changes)
  }

  async #save({ row }: WorkoutRecord, write: (row: WorkoutRecordRow) => Promise<unknown>) {
    const isOwned = this.captureOwnership()
    await write(row)
    if (isOwned() && row.memberId === this.members.current?.id) this.index(row)
  }
}
