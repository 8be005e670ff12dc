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

/** Links rides to the planned activities in the member's calendar. A series has a planned activity for each of its days. */
export class RiddenCalendar implements PlannedActivities<PlannedActivity> {
  #matching: Promise<void> = Promise.resolve()

  constructor(
    private readonly db: Pick<AppDbContext, 'plannedActivities'>,
    private readonly series: Pick<CalendarRecurrenceStore, 'load' | 'plannedActivities'>,
    private readonly rides: Pick<WorkoutRecordRepository, 'all'>,
    /** Must be an instance that shows no messages to the member, as a ride may be in progress. */
    private readonly scheduling: Pick<CalendarSchedulingService, 'leaveSeries' | 'updateActivityMatch' | 'removeRideAssociationByRideId'>,
    private readonly log: TaggedLogger,
  ) {}

  async get(id: string): Promise<PlannedActivity | null> {
    return (await this.db.plannedActivities.get(id)) ?? (await this.#daysOfSeries()).get(id) ?? null
  }

  /**
   * Links a single activity to its ride. The web service does the same when it gets the ride, but not for days of a series:
   * these are linked by `completeSeries`.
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
    // Offline, the web service doesn't know the ride yet, so removing the link here is enough.
    if (result?.status === RequestStatus.Error) {
      await this.db.plannedActivities.update({ id: result.data!.id, workoutRecordId: null })
    }
  }

  completeSeriesAfterSync(messageBus: Pick<MessageBus, 'subscribe'>) {
    messageBus.subscribe(MessageType.SyncAction, ({ name, op }) => {
      if (op === 'Completed' && sendRides.includes(name)) void this.completeSeries()
    })
  }

  /** Completes the days of series for which a ride was uploaded. Never rejects: the next sync tries again. */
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
      // The day may have an activity of its own already while it's still in the series. Don't overwrite what the member has
      // changed in it.
      const alone = await this.db.plannedActivities.get(day.id)
      if (alone && alone.row.workoutRecordId !== id) continue
      // The web service may be slow. Stop if another member has signed in, since the change would hit their calendar.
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
