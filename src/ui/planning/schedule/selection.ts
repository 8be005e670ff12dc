import { actionBound, makeObservable, observableRef } from 'mobx'
import type { PlannedActivity } from '../../../planning/planned-activity'

/** Passes the preview of the schedule form on to the details beside it. They show the planned activity as it would be after saving. */
export class RideTypeSelection {
  previewedPlannedActivity: PlannedActivity | null = null

  constructor() {
    makeObservable(this, { previewedPlannedActivity: observableRef, preview: actionBound, clear: actionBound })
  }

  /** Returns the preview of the activity. Null if there's none, or only that of another activity. */
  previewOf({ id }: Pick<PlannedActivity, 'id'>): PlannedActivity | null {
    return this.previewedPlannedActivity?.id === id ? this.previewedPlannedActivity : null
  }

  preview(activity: PlannedActivity) {
    this.previewedPlannedActivity = activity
  }

  /** Removes the preview when the activity's form has closed. The preview of another form, which may be open by now, stays. */
  clear({ id }: Pick<PlannedActivity, 'id'>) {
    if (this.previewedPlannedActivity?.id === id) this.previewedPlannedActivity = null
  }
}
