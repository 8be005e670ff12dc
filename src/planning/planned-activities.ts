import { makeObservable, observableRef, runInAction } from 'mobx'
import type { CalendarRecurrenceRow, PlannedActivityRow } from '../db/tables/planning'
import { EntityStoreService } from '../members/entity-store'
import type { AppDbContext } from './context'
import type { PlannedActivity } from './planned-activity'

/** A planned activity as a plain record, with its place in a series if it has one. */
export interface SharedPlannedActivity extends PlannedActivityRow {
  calendarRecurrence?: CalendarRecurrenceRow | null
  recurrenceIndex?: number | null
}

/** What the member has planned, without the days of series. */
export class PlannedActivityService extends EntityStoreService<PlannedActivityRow, PlannedActivity> {
  /** What the home screen offers next. */
  nextWorkout: PlannedActivity | null = null

  constructor(private readonly db: Pick<AppDbContext, 'plannedActivities' | 'calendarRecurrences'>) {
    super(db.plannedActivities)
    makeObservable(this, { nextWorkout: observableRef })
  }

  setNextWorkout(activity: PlannedActivity | null) {
    runInAction(() => (this.nextWorkout = activity))
  }

  /** What another process has sent. It isn't saved. */
  fromSharedPlannedActivity({ calendarRecurrence, recurrenceIndex, ...row }: SharedPlannedActivity): PlannedActivity {
    const series = calendarRecurrence ? this.db.calendarRecurrences.newObject(calendarRecurrence) : null
    return this.set.newObject(row).clone({ calendarRecurrence: series, recurrenceIndex })
  }

  /** A race of several sports stays where it is once one of them is done. */
  canDragPlannedActivityGroupItem(groupId: string): boolean {
    const group = this.set.getAllFromCache('plannedActivityGroupId', groupId)
    return group.every(({ isTriathlonStage, workoutRecordId }) => !isTriathlonStage || workoutRecordId === null)
  }
}
