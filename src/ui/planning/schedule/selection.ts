import { actionBound, makeObservable, observableRef } from 'mobx'
import type { PlannedActivity } from '../../../planning/planned-activity'

/**
 * While the member edits a planned activity in the form, the details panel beside it shows the activity as it would be after saving. This
 * class passes that preview on.
 */
export class RideTypeSelection {
  previewedPlannedActivity: PlannedActivity | null = null

  constructor() {
    makeObservable(this, { previewedPlannedActivity: observableRef, preview: actionBound, clear: actionBound })
  }

  /**
   * Returns the preview of a planned activity that is edited in the form beside its details. Null if there's none, or only that of another
   * activity.
   */
  previewOf({ id }: Pick<PlannedActivity, 'id'>): PlannedActivity | null {
    return this.previewedPlannedActivity?.id === id ? this.previewedPlannedActivity : null
  }

  preview(activity: PlannedActivity) {
    this.previewedPlannedActivity = activity
  }

  /**
   * Removes the preview when the form of this activity has closed. The preview of another activity, whose form may be open by now, stays.
   */
  clear({ id }: Pick<PlannedActivity, 'id'>) {
    if (this.previewedPlannedActivity?.id === id) this.previewedPlannedActivity = null
  }
}
