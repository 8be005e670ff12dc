import type { DateTime } from 'luxon'
import type { WorkoutRecordRow } from '../db/tables/rides'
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
export function isDoneBy({ renderDate }: Pick<Planned, 'renderDate'>, dateTime: DateTime): boolean {
  const ridden = dateTime.setZone(renderDate.zone)
  return renderDate.hasSame(ridden, 'day') || (renderDate > ridden && renderDate < ridden.plus({ days: 7 }))
}

/** Lets a ride complete what was planned. */
export class PlannedRideMatcher<Activity extends Planned> implements PlannedRides {
  constructor(private readonly activities: PlannedActivities<Activity>) {}

  async associate(plannedActivityId: string, { id, dateTime }: Pick<WorkoutRecordRow, 'id' | 'dateTime'>): Promise<void> {
    const planned = await this.activities.get(plannedActivityId)
    if (planned?.workoutRecordId === null && isDoneBy(planned, dateTime)) await this.activities.associate(planned, id)
  }

  removeRideAssociationByRideId(rideId: string): Promise<void> {
    return this.activities.removeRideAssociationByRideId(rideId)
  }
}
