import { awaitWithTimeout } from '../core/clock'
import type { RideClassificationService } from '../domain/rides/survey/classification'
import { MemberRole } from '../enums/member'
import type { MemberService } from '../members/member-service'
import type { CourseAtTick } from './course/course-at-tick'
import type { RidePersistence } from './ride-persistence'

/**
 * Longest time in milliseconds to wait for the ride's file. Riders wait 15 seconds for their survey, and an incomplete file is
 * enough to classify the ride.
 */
const longestWriting = 10_000

interface ClassifiedRide {
  readonly guid: string
  readonly ftp: number
  readonly memberId: number
  readonly isTest: boolean
  /** The course at the start of the ride. */
  readonly course: CourseAtTick
}

/**
 * Has the web service classify a ride when the rider reaches the cooldown, so that the survey is ready at the end. Rides that
 * end earlier are classified when the survey is opened.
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
      // Only the original points of the course: time that was added is in `extendIntervals`.
      tickData: { ...persistence.tickData, sparseCourseData: [...initial.sparsePoints] },
      // A simulated ride produces all its seconds at once, so none of them may be written yet.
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
