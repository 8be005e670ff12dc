import type { DateTime } from 'luxon'
import type { WorkoutRecord } from '../db/tables/rides'
import type { PlannedRides } from './ride-persistence'

interface Planned {
  /** The day that it's planned for, where the member lives. */
  readonly renderDate: DateTime
  readonly workoutRecordId: string | null
}

/** The calendar as the player needs it. */
export interface PlannedActivities<Activity extends Planned> {
  get(id: string): Promise<Activity | null>
  associate(activity: Activity, rideId: string): Promise<void>
  removeRideAssociationByRideId(rideId: string): Promise<void>
}

/** Who rides a workout before its day has done it, if that's less than a week ahead. */
export class PlannedRideMatcher<Activity extends Planned> implements PlannedRides {
  constructor(private readonly activities: PlannedActivities<Activity>) {}

  async associate(plannedActivityId: string, { id, dateTime }: Pick<WorkoutRecord, 'id' | 'dateTime'>): Promise<void> {
    const planned = await this.activities.get(plannedActivityId)
    if (!planned || planned.workoutRecordId !== null) return
    const ridden = dateTime.setZone(planned.renderDate.zone)
    const isSameDay = planned.renderDate.hasSame(ridden, 'day')
    if (isSameDay || (planned.renderDate > ridden && planned.renderDate < ridden.plus({ days: 7 }))) {
      await this.activities.associate(planned, id)
    }
  }

  removeRideAssociationByRideId(rideId: string): Promise<void> {
    return this.activities.removeRideAssociationByRideId(rideId)
  }
}
