import { DateTime } from 'luxon'
import type { WorkoutRecord as WorkoutRecordRow } from '../../db/tables/rides'
import type { SyncRequests } from '../../members/sync-requests'
import type { RideImages } from './images'
import type { ActivityDataService } from './ride-file'
import type { WorkoutRecordStore } from './workout-record-store'

/** Changes a ride together with its pictures. */
export class RideUpdates {
  constructor(
    private readonly store: WorkoutRecordStore,
    private readonly rides: Pick<ActivityDataService, 'readData'>,
    private readonly images: Pick<RideImages, 'generateChartImages'>,
    private readonly syncService: Pick<SyncRequests, 'resyncRide'>,
  ) {}

  /** Pictures are drawn again when the FTP changes, or when the changes say that there are none. With `resync` the web service gets the ride, too. */
  async updateWorkoutRecordAndImages(rideId: string, changes: Partial<WorkoutRecordRow>, resync = false): Promise<void> {
    const ride = await this.store.fetchById(rideId)
    if (!ride) return
    const hasNewFtp = changes.ftp !== undefined && changes.ftp !== ride.ftp
    // After an upload the ride has the web service's time, which may be some seconds ahead of ours.
    const updated = changes.updated ?? DateTime.max(DateTime.utc(), ride.updated)
    this.store.applyProps(ride, { ...changes, ...(resync && { isSynchronized: false }), updated })
    if (hasNewFtp || changes.imagesLastGenerated === null) {
      const data = await this.rides.readData(rideId)
      // A ride from elsewhere may have come without its seconds.
      if (data.workoutData.length) await this.images.generateChartImages(ride, data)
    }
    await this.store.save(ride)
    if (resync) await this.syncService.resyncRide(rideId)
  }
}
