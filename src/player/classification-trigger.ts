import { awaitWithTimeout } from '../core/clock'
import type { RideClassificationService } from '../domain/rides/survey/classification'
import { MemberRole } from '../enums/member'
import type { MemberService } from '../members/member-service'
import type { CourseAtTick } from './course/course-at-tick'
import type { RidePersistence } from './ride-persistence'

/** In milliseconds. Riders wait 15 seconds for their survey, and a part of the seconds tells as well how a ride went. */
const longestWriting = 10_000

interface ClassifiedRide {
  readonly guid: string
  readonly ftp: number
  readonly memberId: number
  readonly isTest: boolean
  /** As the ride began. */
  readonly course: CourseAtTick
}

/**
 * Has a ride judged when its rider reaches the cooldown, so that the answer is there by the end. Rides that end earlier wait for
 * somebody to ask.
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
      // What was added to it comes as extensions.
      tickData: { ...persistence.tickData, sparseCourseData: [...initial.sparsePoints] },
      // A made-up ride has all its seconds at once, of which none is written yet.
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
