import type { ActivityStatusService } from '../../api/activity-status'
import { describeError } from '../../core/logging/errors'
import type { TaggedLogger } from '../../core/logging/tagged-logger'
import { ActivityProcessingStage } from '../../enums/activity'

/** The facts about a finished ride that decide which screen follows it. */
export interface RideToLeave {
  readonly rideGuid: string | null
  readonly workoutId: number | null
  readonly isRampTest: boolean
  /** The survey after this ride is a page of the web service. */
  readonly isEligibleForWebSurvey: boolean
  /** The screen from which the rider opened the player. */
  readonly lastScreen: string | null
}

interface DestinationServices {
  readonly activities: Pick<ActivityStatusService, 'waitForStatus'>
  readonly online: { readonly isOnline: boolean }
  readonly log: Pick<TaggedLogger, 'logWithoutIndexing'>
}

const calendar = '/webview/calendar'

/**
 * Address of the screen after a ride: new members return to where they were, others see the ride in the calendar once the web service has
 * it.
 */
export async function destinationAfterRide(ride: RideToLeave, { activities, online, log }: DestinationServices): Promise<string> {
  const { rideGuid, workoutId, isRampTest, isEligibleForWebSurvey, lastScreen } = ride
  if (lastScreen?.includes('onboarding') && !isRampTest) return lastScreen
  if (isEligibleForWebSurvey) {
    const workout = rideGuid && workoutId !== null ? `&workoutId=${workoutId}` : ''
    return `/webview/post-workout${rideGuid ? `?workoutRecordGuid=${encodeURIComponent(rideGuid)}${workout}` : ''}`
  }
  // Offline, the ride can't be uploaded before the rider leaves the player.
  if (!rideGuid || !online.isOnline) return calendar
  try {
    const { id } = await activities.waitForStatus(rideGuid, ActivityProcessingStage.Created)
    return id ? `${calendar}?activityId=${id}` : calendar
  } catch (error) {
    log.logWithoutIndexing(`Error resolving completed activity for calendar redirect: ${describeError(error)}`)
    return calendar
  }
}
