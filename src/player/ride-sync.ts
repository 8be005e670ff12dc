/*
 * Passes a finished or discarded ride on to the sync service. After a ride, the stored motivation
 * answer is first written to the ride, then a refresh of the day status is started, and last the
 * post-ride sync is queued. After a discard, it waits for the player's disposal and then requests
 * a full sync. A false answer from the sync service is turned into an exception.
 */
import { describeError } from '../core/logging/errors'
import type { TaggedLogger } from '../core/logging/tagged-logger'
import type { WorkoutRecordRepository } from '../domain/rides/workout-record-repository'
import type { MemberSettingService } from '../members/member-settings'
import { MemberSettingKey } from '../members/setting-keys'
import type { SyncRequests } from '../members/sync-requests'
import { motivationKey, storeMotivation } from './motivation-answers'
import type { RideSync } from './ride-persistence'

/** Requests the exchange with the web service after a ride. Each ride has its own instance. */
export class SyncMessagingService implements RideSync {
  constructor(
    private readonly syncService: Pick<SyncRequests, 'syncFull'> & { queuePostRide(rideId: string, ftpChanged: boolean): Promise<boolean> },
    private readonly rides: Pick<WorkoutRecordRepository, 'update'>,
    private readonly settings: Pick<MemberSettingService, 'value' | 'deleteByIdBatch'>,
    /** True while the member who began the ride is signed in. */
    private readonly isCurrent: () => boolean,
    private readonly playerDisposed: Promise<void>,
    /** Updates the advice whether the member should rest today, which may depend on this ride. */
    private readonly refreshDayStatus: (rideGuid: string) => Promise<unknown>,
    private readonly log: TaggedLogger,
  ) {}

  async requestPostDiscardSync(): Promise<void> {
    await this.playerDisposed
    if (!(await this.syncService.syncFull())) throw new Error('Post-discard sync failed')
  }

  async requestPostRideSync(rideGuid: string, ftpChanged: boolean): Promise<void> {
    await this.#storeMotivation(rideGuid)
    // Storing the answer takes time in which the member may change, so the session is checked
    // again before anything is queued.
    this.#check()
    if (this.settings.value(MemberSettingKey.isDayStatusEnabled)) {
      // Not awaited: a refresh that rejects is logged and neither delays nor stops the sync below.
      this.refreshDayStatus(rideGuid).catch((error) =>
        this.log.logWithoutIndexing(`DayStatus refresh after post-ride sync failed ${describeError(error)}`),
      )
    }
    if (!(await this.syncService.queuePostRide(rideGuid, ftpChanged))) throw new Error('Post-ride sync was not queued')
  }

  /**
   * Moves the answer from the settings to the ride. Null means there is none, while 0 would still
   * be stored. The setting is deleted after the write, so an answer whose write throws isn't lost.
   */
  async #storeMotivation(rideGuid: string) {
    this.#check()
    const key = motivationKey(rideGuid)
    const motivation: number | null = this.settings.value(key)
    if (motivation === null) return
    await storeMotivation(this.rides, rideGuid, motivation)
    // If the session ended during the write, this throws and the setting stays in place.
    this.#check()
    await this.settings.deleteByIdBatch([key])
  }

  #check() {
    if (!this.isCurrent()) throw new Error('Post-ride request belongs to a retired session')
  }
}
