import { makeObservable, observableRef, runInAction } from 'mobx'
import type { PlannedActivity as PlannedActivityRow } from '../db/tables/planning'
import { EntityStoreService } from '../members/entity-store'
import type { AppDbContext } from './context'
import type { PlannedActivity } from './planned-activity'

/** What the member has planned, without the days of series. */
export class PlannedActivityService extends EntityStoreService<PlannedActivityRow, PlannedActivity> {
  /** What the home screen offers next. */
  nextWorkout: PlannedActivity | null = null

  constructor(db: Pick<AppDbContext, 'plannedActivities'>) {
    super(db.plannedActivities)
    makeObservable(this, { nextWorkout: observableRef })
  }

  setNextWorkout(activity: PlannedActivity | null) {
    runInAction(() => (this.nextWorkout = activity))
  }

  /** A race of several sports stays where it is once one of them is done. */
  canDragPlannedActivityGroupItem(groupId: string): boolean {
    const group = this.set.getAllFromCache('plannedActivityGroupId', groupId)
    return group.every(({ isTriathlonStage, workoutRecordId }) => !isTriathlonStage || workoutRecordId === null)
  }
}
