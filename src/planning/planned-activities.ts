import { makeObservable, observableRef, runInAction } from 'mobx'
import type { CalendarRecurrenceRow, PlannedActivityRow } from '../db/tables/planning'
import { EntityStoreService } from '../members/entity-store'
import type { AppDbContext } from './context'
import type { PlannedActivity } from './planned-activity'

/**
 * A planned activity in the form in which it's sent to other processes. If it belongs to a series, it names the series and the day in it.
 */
export interface SharedPlannedActivity extends PlannedActivityRow {
  calendarRecurrence?: CalendarRecurrenceRow | null
  recurrenceIndex?: number | null
}

/** The planned activities that are stored for the member. The days of repeated activities aren't among them, as they are computed. */
export class PlannedActivityService extends EntityStoreService<PlannedActivityRow, PlannedActivity> {
  /** The planned workout that the home screen offers to the member. */
  nextWorkout: PlannedActivity | null = null

  constructor(private readonly db: Pick<AppDbContext, 'plannedActivities' | 'calendarRecurrences'>) {
    super(db.plannedActivities)
    makeObservable(this, { nextWorkout: observableRef })
  }

  setNextWorkout(activity: PlannedActivity | null) {
    runInAction(() => (this.nextWorkout = activity))
  }

  /** Makes a planned activity from a record that another process has sent, without saving it. */
  fromSharedPlannedActivity({ calendarRecurrence, recurrenceIndex, ...row }: SharedPlannedActivity): PlannedActivity {
    const series = calendarRecurrence ? this.db.calendarRecurrences.newObject(calendarRecurrence) : null
    return this.set.newObject(row).clone({ calendarRecurrence: series, recurrenceIndex })
  }

  /** Whether the member can move a triathlon on the calendar by dragging. They can't once they have done the swim, the ride or the run. */
  canDragPlannedActivityGroupItem(groupId: string): boolean {
    const group = this.set.getAllFromCache('plannedActivityGroupId', groupId)
    return group.every(({ isTriathlonStage, workoutRecordId }) => !isTriathlonStage || workoutRecordId === null)
  }
}
