import { awaitWithTimeout } from '../core/clock'
import type { RideClassificationService } from '../domain/rides/survey/classification'
import { MemberRole } from '../enums/member'
import type { MemberService } from '../members/member-service'
import type { CourseAtTick } from './course/course-at-tick'
import type { RidePersistence } from './ride-persistence'

/**
 * Longest time in milliseconds to wait until the ride's file is complete. Riders wait 15 seconds for the questions after their ride, and
 * the web service can judge an incomplete one as well.
 */
const longestWriting = 10_000

interface ClassifiedRide {
  readonly guid: string
  readonly ftp: number
  readonly memberId: number
  readonly isTest: boolean
  /** The workout's target powers as they were at the start of the ride. */
  readonly course: CourseAtTick
}

/**
 * Sends a ride to the web service when its cooldown begins. The service judges how the ride went, so that the questions for the rider are
 * ready at the end. Rides that end earlier are sent at their end.
 */
export class ClassificationTrigger {
  #isQueued = false
  #isInCooldown = false

  constructor(
    private readonly ride: ClassifiedRide,
    private readonly service: Pick<RideClassificationService, 'queueRideForClassification' | 'classifyQueuedRideData'>,
    private readonly memberService: Pick<MemberService, 'current'>,
  ) {}

  onTick(tick: number, course: CourseAtTick, persistence: RidePersistence) {
    if (this.ride.isTest || this.ride.course.isFreeRide) return
    this.#isInCooldown = course.isInExtendableCooldownInterval(tick)
    if (!this.#isInCooldown || this.#isQueued) return
    this.#isQueued = true
    const { guid, ftp, memberId, course: initial } = this.ride
    this.service.queueRideForClassification(guid, {
      ftp,
      memberId,
      workoutId: initial.workoutId,
      beforeCooldown: false,
      // The power curve is that of the workout as it was at the start. Time that the rider has added is listed in `extendIntervals`.
      tickData: { ...persistence.tickData, sparseCourseData: [...initial.sparsePoints] },
      // Resolves when the ride's seconds are in its file. A simulated ride produces all of them at once, so none may be there yet.
      dataFlushed: awaitWithTimeout(persistence.written(), longestWriting),
    })
    void this.service.classifyQueuedRideData(guid)
  }

  onWorkoutComplete(persistence: RidePersistence) {
    const { guid, ftp, memberId, isTest, course } = this.ride
    const isWanted = !course.isFreeRide || this.memberService.current?.hasRole(MemberRole.WorkoutLevelsV2EarlyAccess)
    if (this.#isQueued || isTest || this.#isInCooldown || !isWanted) return
    const { tickData } = persistence
    const ride = { ftp, memberId, workoutId: course.workoutId, tickData, beforeCooldown: true, dataFlushed: persistence.flushed() }
    this.service.queueRideForClassification(guid, ride)
  }
}
