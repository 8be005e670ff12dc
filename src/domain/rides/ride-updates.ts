import { DateTime } from 'luxon'
import type { WorkoutRecordRow } from '../../db/tables/rides'
import type { SyncRequests } from '../../members/sync-requests'
import type { ActivityDataService } from './file/ride-file'
import type { RideImages } from './pictures/images'
import type { WorkoutRecord } from './workout-record'
import type { WorkoutRecordStore } from './workout-record-store'

/** Changes a ride together with its pictures. */
export class RideUpdates {
  constructor(
    private readonly store: Pick<WorkoutRecordStore, 'fetchById' | 'updateRow'>,
    private readonly rides: Pick<ActivityDataService, 'readData'>,
    private readonly images: Pick<RideImages, 'generateChartImages'>,
    private readonly syncService: Pick<SyncRequests, 'resyncRide'>,
  ) {}

  /**
   * Pictures are drawn again when the FTP changes, or when the changes say that there are none. That takes its time, so the changes
   * are written first: whoever uploads the ride meanwhile sees them. With `resync` the web service gets the ride, too.
   */
  async updateWorkoutRecordAndImages(rideId: string, changes: Partial<WorkoutRecordRow>, resync = false): Promise<void> {
    const ride = await this.store.fetchById(rideId)
    if (!ride) return
    const hasNewFtp = changes.ftp !== undefined && changes.ftp !== ride.ftp
    // After an upload the ride has the web service's time, which may be some seconds ahead of ours.
    const updated = changes.updated ?? DateTime.max(DateTime.utc(), ride.updated)
    await this.store.updateRow({ ...changes, ...(resync && { isSynchronized: false }), updated, id: rideId })
    if (hasNewFtp || changes.imagesLastGenerated === null) await this.#draw(ride)
    if (resync) await this.syncService.resyncRide(rideId)
  }

  async #draw(ride: WorkoutRecord) {
    const data = await this.rides.readData(ride.id)
    // A ride from elsewhere may have come without its seconds.
    if (!data.workoutData.length) return
    await this.images.generateChartImages(ride, data)
    await this.store.updateRow({ id: ride.id, imagesLastGenerated: DateTime.utc() })
  }
}
