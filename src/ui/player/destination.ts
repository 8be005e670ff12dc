import type { ActivityStatusService } from '../../api/activity-status'
import { describeError } from '../../core/logging/errors'
import type { TaggedLogger } from '../../core/logging/tagged-logger'
import { ActivityProcessingStage } from '../../enums/activity'

/** What is known about a finished ride to choose the screen that follows it. */
export interface RideToLeave {
  readonly rideGuid: string | null
  readonly workoutId: number | null
  readonly isRampTest: boolean
  /** The survey after this ride is a page of the web service instead of the application's own. */
  readonly isEligibleForWebSurvey: boolean
  /** Address of the screen from which the rider opened the player. */
  readonly lastScreen: string | null
}

interface DestinationServices {
  readonly activities: Pick<ActivityStatusService, 'waitForStatus'>
  readonly online: { readonly isOnline: boolean }
  readonly log: Pick<TaggedLogger, 'logWithoutIndexing'>
}

const calendar = '/webview/calendar'

/**
 * Returns the address of the screen that follows a ride. New members return to where they were; others see the ride in the calendar once
 * the web service has it.
 */
export async function destinationAfterRide(ride: RideToLeave, { activities, online, log }: DestinationServices): Promise<string> {
  const { rideGuid, workoutId, isRampTest, isEligibleForWebSurvey, lastScreen } = ride
  if (lastScreen?.includes('onboarding') && !isRampTest) return lastScreen
  if (isEligibleForWebSurvey) {
    const workout = rideGuid && workoutId !== null ? `&workoutId=${workoutId}` : ''
    return `/webview/post-workout${rideGuid ? `?workoutRecordGuid=${encodeURIComponent(rideGuid)}${workout}` : ''}`
  }
  // When offline, nothing waits for the ride's upload, and the calendar opens without selecting the ride.
  if (!rideGuid || !online.isOnline) return calendar
  try {
    const { id } = await activities.waitForStatus(rideGuid, ActivityProcessingStage.Created)
    return id ? `${calendar}?activityId=${id}` : calendar
  } catch (error) {
    log.logWithoutIndexing(`Error resolving completed activity for calendar redirect: ${describeError(error)}`)
    return calendar
  }
}
