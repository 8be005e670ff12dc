import { isFtpTestWorkout } from '../domain/ftp'
import { MemberRole } from '../enums/member'

/** A finished ride and its rider, as far as the choice of the survey depends on them. */
export interface RiddenWorkout {
  readonly member: { readonly id: number; hasRole(role: MemberRole): boolean } | null | undefined
  readonly workoutId: number | null
  readonly rideGuid: string | null | undefined
  /** The ride's workout; undefined until it's loaded. */
  readonly workout: { readonly isWarmup: boolean | null } | null | undefined
  /** The short ride that introduces new members to the application. */
  readonly isIntroRide: boolean
}

/** Decides whether the web service's own survey follows the ride. Also returns the values that led to the decision, for the log. */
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
