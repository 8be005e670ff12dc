import type { DateTime } from 'luxon'
import type { WorkoutRecordRow } from '../db/tables/rides'
import type { PlannedRides } from './ride-persistence'

interface Planned {
  /** Day of the planned activity in the member's time zone. */
  readonly renderDate: DateTime
  readonly workoutRecordId: string | null
}

/** Functions of the calendar that the workout player needs. */
export interface PlannedActivities<Activity extends Planned> {
  get(id: string): Promise<Activity | null>
  associate(activity: Activity, rideId: string): Promise<void>
  removeRideAssociationByRideId(rideId: string): Promise<void>
}

/** True if a ride at this time counts as the planned one: on its day, or up to a week earlier. */
export function isDoneBy({ renderDate }: Pick<Planned, 'renderDate'>, dateTime: DateTime): boolean {
  const ridden = dateTime.setZone(renderDate.zone)
  return renderDate.hasSame(ridden, 'day') || (renderDate > ridden && renderDate < ridden.plus({ days: 7 }))
}

/** Finds the planned activity in the calendar that a ride completes, and links them. */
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
