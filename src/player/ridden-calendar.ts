import type { MessageBus } from '../core/bus/message-bus'
import { MessageType } from '../core/bus/message-type'
import type { TaggedLogger } from '../core/logging/tagged-logger'
import type { WorkoutRecordRepository } from '../domain/rides/workout-record-repository'
import { RequestStatus } from '../enums/services'
import type { CalendarRecurrenceStore } from '../planning/calendar-recurrence'
import type { AppDbContext } from '../planning/context'
import type { PlannedActivity } from '../planning/planned-activity'
import type { CalendarSchedulingService } from '../planning/scheduling/calendar-scheduling-service'
import { SyncCategory } from '../sync/actions/category'
import { isDoneBy, type PlannedActivities } from './planned-ride'

/** Kinds of sync that upload rides. */
const sendRides: readonly string[] = [SyncCategory.PostRide, SyncCategory.Full]

/**
 * Links rides to the planned activities in the member's calendar, so that these count as done. An activity that repeats (a series) has an
 * entry for each of its days.
 */
export class RiddenCalendar implements PlannedActivities<PlannedActivity> {
  #matching: Promise<void> = Promise.resolve()

  constructor(
    private readonly db: Pick<AppDbContext, 'plannedActivities'>,
    private readonly series: Pick<CalendarRecurrenceStore, 'load' | 'plannedActivities'>,
    private readonly rides: Pick<WorkoutRecordRepository, 'all'>,
    /** Changes the planned activities. Must be an instance that shows no messages to the member, as a ride may be in progress. */
    private readonly scheduling: Pick<CalendarSchedulingService, 'leaveSeries' | 'updateActivityMatch' | 'removeRideAssociationByRideId'>,
    private readonly log: TaggedLogger,
  ) {}

  async get(id: string): Promise<PlannedActivity | null> {
    return (await this.db.plannedActivities.get(id)) ?? (await this.#daysOfSeries()).get(id) ?? null
  }

  /**
   * Marks a single planned activity as done by this ride. The web service does the same when it gets the ride, but not for activities that
   * repeat: `completeSeries` does that.
   */
  async associate({ id, isRecurring }: PlannedActivity, rideId: string): Promise<void> {
    if (isRecurring) return
    try {
      await this.db.plannedActivities.update({ id, workoutRecordId: rideId })
    } catch (error) {
      this.log.logWithIndexing('Failed to save planned-activity association', error)
    }
  }

  async removeRideAssociationByRideId(rideId: string): Promise<void> {
    const result = await this.scheduling.removeRideAssociationByRideId(rideId)
    // Offline, the web service doesn't know the ride yet. So it's enough to remove the link between ride and planned activity here.
    if (result?.status === RequestStatus.Error) {
      await this.db.plannedActivities.update({ id: result.data!.id, workoutRecordId: null })
    }
  }

  completeSeriesAfterSync(messageBus: Pick<MessageBus, 'subscribe'>) {
    messageBus.subscribe(MessageType.SyncAction, ({ name, op }) => {
      if (op === 'Completed' && sendRides.includes(name)) void this.completeSeries()
    })
  }

  /**
   * Marks days of repeating planned activities as done if a ride for them was uploaded. Never rejects: the next exchange with the web
   * service tries again.
   */
  completeSeries(): Promise<void> {
    this.#matching = this.#matching
      .then(() => this.#completeSeries())
      .catch((error) => this.log.logWithIndexing("A series doesn't know of its rides yet", error))
    return this.#matching
  }

  async #completeSeries() {
    const { memberId } = this.db.plannedActivities
    if (memberId === null) return
    const rides = await this.rides.all({
      filter: { memberId, isSynchronized: true, isDeleted: false },
      exclude: { plannedActivityIdToAssociate: null },
      columns: ['id', 'dateTime', 'plannedActivityIdToAssociate'],
    })
    const days = await this.#daysOfSeries()
    for (const { id, dateTime, plannedActivityIdToAssociate } of rides) {
      const day = days.get(plannedActivityIdToAssociate!)
      if (!day || !isDoneBy(day, dateTime)) continue
      // This day of the repeating activity may have been replaced by a single one already. Don't overwrite what the member has changed
      // there.
      const alone = await this.db.plannedActivities.get(day.id)
      if (alone && alone.row.workoutRecordId !== id) continue
      // The web service may be slow. Stop if another member has signed in meanwhile, since their calendar would be changed.
      if (this.db.plannedActivities.memberId !== memberId) return
      await this.scheduling.updateActivityMatch(day, id)
      days.delete(day.id)
    }
    await this.scheduling.leaveSeries([...days.values()])
  }

  async #daysOfSeries() {
    await this.series.load()
    return new Map(this.series.plannedActivities.map((day) => [day.id, day]))
  }
}
