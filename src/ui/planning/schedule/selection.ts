import { actionBound, makeObservable, observableRef } from 'mobx'
import type { PlannedActivity } from '../../../planning/planned-activity'

/** Lets the details show what the schedule form beside them would make of the planned activity. */
export class RideTypeSelection {
  previewedPlannedActivity: PlannedActivity | null = null

  constructor() {
    makeObservable(this, { previewedPlannedActivity: observableRef, preview: actionBound, clear: actionBound })
  }

  /** Null unless it belongs to this activity. */
  previewOf({ id }: Pick<PlannedActivity, 'id'>): PlannedActivity | null {
    return this.previewedPlannedActivity?.id === id ? this.previewedPlannedActivity : null
  }

  preview(activity: PlannedActivity) {
    this.previewedPlannedActivity = activity
  }

  /** The form of this activity has gone; another one may be open by now. */
  clear({ id }: Pick<PlannedActivity, 'id'>) {
    if (this.previewedPlannedActivity?.id === id) this.previewedPlannedActivity = null
  }
}
