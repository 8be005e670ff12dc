import { makeObservable, observableRef, runInAction } from 'mobx'
import type { CalendarRecurrenceRow, PlannedActivityRow } from '../db/tables/planning'
import { EntityStoreService } from '../members/entity-store'
import type { AppDbContext } from './context'
import type { PlannedActivity } from './planned-activity'

/** A planned activity as a plain record for other processes, with its place in a series if it has one. */
export interface SharedPlannedActivity extends PlannedActivityRow {
  calendarRecurrence?: CalendarRecurrenceRow | null
  recurrenceIndex?: number | null
}

/** The member's stored planned activities. Days of series aren't among them. */
export class PlannedActivityService extends EntityStoreService<PlannedActivityRow, PlannedActivity> {
  /** Workout that the home screen offers next. */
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

  /** A triathlon can't be dragged any more once one of its legs is done. */
  canDragPlannedActivityGroupItem(groupId: string): boolean {
    const group = this.set.getAllFromCache('plannedActivityGroupId', groupId)
    return group.every(({ isTriathlonStage, workoutRecordId }) => !isTriathlonStage || workoutRecordId === null)
  }
}
