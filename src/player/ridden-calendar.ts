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

/** After these runs the web service has rides that it lacked before. */
const sendRides: readonly string[] = [SyncCategory.PostRide, SyncCategory.Full]

/** What rides do to the member's calendar, in which series have a planned activity for each of their days. */
export class RiddenCalendar implements PlannedActivities<PlannedActivity> {
  #matching: Promise<void> = Promise.resolve()

  constructor(
    private readonly db: Pick<AppDbContext, 'plannedActivities'>,
    private readonly series: Pick<CalendarRecurrenceStore, 'load' | 'plannedActivities'>,
    private readonly rides: Pick<WorkoutRecordRepository, 'all'>,
    /** Tells the member nothing: a ride may be underway. */
    private readonly scheduling: Pick<CalendarSchedulingService, 'leaveSeries' | 'updateActivityMatch' | 'removeRideAssociationByRideId'>,
    private readonly log: TaggedLogger,
  ) {}

  async get(id: string): Promise<PlannedActivity | null> {
    return (await this.db.plannedActivities.get(id)) ?? (await this.#daysOfSeries()).get(id) ?? null
  }

  /** The web service does the same when it gets the ride. It doesn't know the days of series, which wait for `completeSeries`. */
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
    // Offline, nobody else knows of the ride yet.
    if (result?.status === RequestStatus.Error) {
      await this.db.plannedActivities.update({ id: result.data!.id, workoutRecordId: null })
    }
  }

  completeSeriesAfterSync(messageBus: Pick<MessageBus, 'subscribe'>) {
    messageBus.subscribe(MessageType.SyncAction, ({ name, op }) => {
      if (op === 'Completed' && sendRides.includes(name)) void this.completeSeries()
    })
  }

  /** Completes the days of series on which rides were ridden that the web service has. Never fails: the next sync tries again. */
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
      // It may stand on its own already, but still be in its series, too. Whatever else the member has made of it stays.
      const alone = await this.db.plannedActivities.get(day.id)
      if (alone && alone.row.workoutRecordId !== id) continue
      // A slow service may still be asked when somebody else has signed in, whose calendar it would change.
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
