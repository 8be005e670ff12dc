import { isFtpTestWorkout } from '../domain/ftp'
import { MemberRole } from '../enums/member'

/** The ride that has ended, and who rode it. */
export interface RiddenWorkout {
  readonly member: { readonly id: number; hasRole(role: MemberRole): boolean } | null | undefined
  readonly workoutId: number | null
  readonly rideGuid: string | null | undefined
  /** Missing while it isn't loaded. */
  readonly workout: { readonly isWarmup: boolean | null } | null | undefined
  /** It showed a new member the application. */
  readonly isIntroRide: boolean
}

/** Whether the survey after a ride is the one of the web service. Answers also what it was judged by, for the log. */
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
