import { isFtpTestWorkout } from '../domain/ftp'
import { MemberRole } from '../enums/member'

/** What is known about a finished ride and its rider to choose the survey after it: that of the application or that of the web service. */
export interface RiddenWorkout {
  readonly member: { readonly id: number; hasRole(role: MemberRole): boolean } | null | undefined
  readonly workoutId: number | null
  readonly rideGuid: string | null | undefined
  /** The workout that was ridden; undefined until it's loaded. */
  readonly workout: { readonly isWarmup: boolean | null } | null | undefined
  /** True for the short ride that introduces new members to the application. */
  readonly isIntroRide: boolean
}

/**
 * Decides whether the survey after a ride is the web service's page instead of the application's own. Also returns the reasons, for the
 * log.
 */
export function postWorkoutEligibility({ member, workoutId, rideGuid = null, workout, isIntroRide }: RiddenWorkout) {
  const hasWebPostWorkoutFlowRole = member?.hasRole(MemberRole.WebPostWorkoutFlow) ?? false
  const isFtpTest = isFtpTestWorkout(workoutId)
  const isWarmup = workout?.isWarmup ?? null
  return {
    memberId: member?.id ?? null,
    hasWebPostWorkoutFlowRole,
    workoutId,
    isFtpTest,
    rideGuid,
    isWarmup,
    isIntroRide,
    isEligible: hasWebPostWorkoutFlowRole && workoutId !== null && !isFtpTest && Boolean(rideGuid) && !isWarmup && !isIntroRide,
  }
}
