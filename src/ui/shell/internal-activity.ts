import { when } from 'mobx'
import type { TaggedLogger } from '../../core/logging/tagged-logger'
import type { WorkoutRecord } from '../../domain/rides/workout-record'
import type { MemberSettingService } from '../../members/member-settings'
import { MemberSettingKey } from '../../members/setting-keys'
import type { SyncServiceProxy } from '../../sync/service/sync-service-proxy'

type Ride = Pick<WorkoutRecord, 'workoutId' | 'isStable' | 'isDeleted'>

/**
 * Once the member has completed a workout, stores that as a setting, so that the web service and their other computers know it. Waits for
 * the first sync, which may bring rides and the setting itself. Returns a function that stops waiting.
 */
export const noteInternalActivity = (
  settings: Pick<MemberSettingService, 'addOrUpdate'>,
  rides: { readonly entityList: readonly Ride[] },
  sync: Pick<SyncServiceProxy, 'isPrimeSyncComplete'>,
  log: Pick<TaggedLogger, 'logWithIndexing'>,
): (() => void) =>
  when(
    () => sync.isPrimeSyncComplete === true && rides.entityList.some(isRiddenWorkout),
    () =>
      void settings
        .addOrUpdate(MemberSettingKey.HasInternalActivity, true)
        .catch((error) => log.logWithIndexing("The member's activity can't be stored:", error)),
  )

/** Whether the member has completed this ride with a workout. A ride in progress doesn't count, as it may be discarded. */
const isRiddenWorkout = ({ workoutId, isStable, isDeleted }: Ride) => workoutId !== null && isStable && !isDeleted
