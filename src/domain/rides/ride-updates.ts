import { DateTime } from 'luxon'
import type { WorkoutRecordRow } from '../../db/tables/rides'
import type { SyncRequests } from '../../members/sync-requests'
import type { ActivityDataService } from './file/ride-file'
import type { RideImages } from './pictures/images'
import type { WorkoutRecord } from './workout-record'
import type { WorkoutRecordStore } from './workout-record-store'

/** Changes the data of a stored ride, and redraws its pictures if necessary. */
export class RideUpdates {
  constructor(
    private readonly store: Pick<WorkoutRecordStore, 'fetchById' | 'updateRow'>,
    private readonly rides: Pick<ActivityDataService, 'readData'>,
    private readonly images: Pick<RideImages, 'generateChartImages'>,
    private readonly syncService: Pick<SyncRequests, 'resyncRide'>,
  ) {}

  /**
   * Stores the changes, and then redraws the ride's pictures if its FTP has changed or `changes` has `imagesLastGenerated: null`. With
   * `resync` the ride is uploaded again.
   */
  async updateWorkoutRecordAndImages(rideId: string, changes: Partial<WorkoutRecordRow>, resync = false): Promise<void> {
    const ride = await this.store.fetchById(rideId)
    if (!ride) return
    const hasNewFtp = changes.ftp !== undefined && changes.ftp !== ride.ftp
    // After an upload, `ride.updated` is from the web service, whose clock may be some seconds ahead. The new time mustn't be earlier.
    const updated = changes.updated ?? DateTime.max(DateTime.utc(), ride.updated)
    await this.store.updateRow({ ...changes, ...(resync && { isSynchronized: false }), updated, id: rideId })
    if (hasNewFtp || changes.imagesLastGenerated === null) await this.#draw(ride)
    if (resync) await this.syncService.resyncRide(rideId)
  }

  /** Stores a member's correction of a ride that the web service has accepted at this time. */
  async keepCorrection(rideId: string, changes: Partial<WorkoutRecordRow>, acceptedAt: DateTime): Promise<void> {
    const ride = await this.store.fetchById(rideId)
    // A sync may have sent the ride without the correction right after the web service had accepted that. The ride is then newer than the
    // correction, which has to be sent once more.
    const isUndone = !!ride && ride.updated > acceptedAt
    // The stored time is one second earlier than that of the web service. Otherwise, a sync would take changes that another computer makes
    // within the same second for older ones, and ignore them.
    await this.updateWorkoutRecordAndImages(rideId, { ...changes, updated: acceptedAt.minus({ seconds: 1 }) }, isUndone)
  }

  async #draw(ride: WorkoutRecord) {
    const data = await this.rides.readData(ride.id)
    // An imported ride may have no recorded seconds from which a picture could be drawn.
    if (!data.workoutData.length) return
    await this.images.generateChartImages(ride, data)
    await this.store.updateRow({ id: ride.id, imagesLastGenerated: DateTime.utc() })
  }
}
