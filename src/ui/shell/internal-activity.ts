import { when } from 'mobx'
import type { WorkoutRecord } from '../../domain/rides/workout-record'
import type { MemberSettingService } from '../../members/member-settings'
import { MemberSettingKey } from '../../members/setting-keys'
import type { SyncServiceProxy } from '../../sync/service/sync-service-proxy'

type Ride = Pick<WorkoutRecord, 'workoutId' | 'isStable' | 'isDeleted'>

/**
 * Tells the web service and the member's other computers once the member has ridden a workout with us. It waits for the first sync,
 * which may bring rides and the setting itself. Answers a function that ends it.
 */
export const noteInternalActivity = (
  settings: Pick<MemberSettingService, 'addOrUpdate'>,
  rides: { readonly entityList: readonly Ride[] },
  sync: Pick<SyncServiceProxy, 'isPrimeSyncComplete'>,
): (() => void) =>
  when(
    () => sync.isPrimeSyncComplete === true && rides.entityList.some(isRiddenWorkout),
    () => void settings.addOrUpdate(MemberSettingKey.HasInternalActivity, true).catch(console.error),
  )

/** One that is being ridden may still be discarded. */
const isRiddenWorkout = ({ workoutId, isStable, isDeleted }: Ride) => workoutId !== null && isStable && !isDeleted
