import { DateTime } from 'luxon'
import type { MessageBus } from '../../core/bus/message-bus'
import type { EntityChangeManager } from '../../db/changes'
import type { WorkoutRecord as WorkoutRecordRow } from '../../db/tables/rides'
import type { SyncRequests } from '../../members/sync-requests'
import type { Credentials } from '../entity-store'
import { MemberStoreService } from '../member-store'
import { type RideRelations, WorkoutRecord } from './workout-record'
import type { WorkoutRecordRepository } from './workout-record-repository'

/** The member's rides, for those who can wait for them. */
export class WorkoutRecordService extends MemberStoreService<WorkoutRecordRow, WorkoutRecord> {
  constructor(
    repository: WorkoutRecordRepository,
    bus: MessageBus,
    credentials: Credentials & { readonly isInitialized: boolean },
    entityChangeManager: EntityChangeManager,
    private readonly relations: RideRelations,
    private readonly syncService: Pick<SyncRequests, 'resyncRide'>,
  ) {
    super(repository, bus, credentials, entityChangeManager)
  }

  /** By its start. One that is marked for deletion counts, too. */
  async getLatestWorkoutRecord(): Promise<WorkoutRecord | null> {
    await this.load()
    return this.entityList.reduce<WorkoutRecord | null>((latest, ride) => (latest && latest.dateTime > ride.dateTime ? latest : ride), null)
  }

  /** With `resync` the web service gets the changed ride, too. A ride that doesn't exist stays so. */
  async updateWorkoutRecordProps(rideId: string, changes: Partial<WorkoutRecordRow>, resync = false): Promise<void> {
    const ride = await this.get(rideId)
    if (!ride) return
    const written = { ...changes, id: rideId, updated: changes.updated ?? DateTime.utc() }
    if (!(await this.repository.update(written, this.identity))) throw new Error(`Ride ${rideId} could not be changed: it's gone`)
    ride.assign(written)
    if (resync) await this.syncService.resyncRide(rideId)
  }

  protected override createDomainEntity(row: WorkoutRecordRow): WorkoutRecord {
    return new WorkoutRecord(row, this.relations)
  }
}
