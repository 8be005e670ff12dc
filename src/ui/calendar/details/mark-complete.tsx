import { observer } from 'mobx-react-lite'
import { use, useEffect, useState } from 'react'
import { RecurrenceEditScope } from '../../../enums/calendar'
import { RequestStatus } from '../../../enums/services'
import { translate } from '../../../members/locale/catalog'
import { MemberService } from '../../../members/member-service'
import type { PlannedActivity } from '../../../planning/planned-activity'
import { CalendarSchedulingService } from '../../../planning/scheduling/calendar-scheduling-service'
import { Button } from '../../kit/buttons'
import { SavedConfirmation } from '../../kit/feedback/saved-confirmation'
import { SavedMessage } from '../../kit/feedback/saved-message'
import { kitElement } from '../../kit/kit-element'
import { useOwnClicks } from '../../kit/layers/layer'
import { OpacityFade } from '../../kit/motion/fades'
import { ScreenServicesContext } from '../../kit/window-frame/screen-services'
import { runIfOnline } from '../../shell/online/when-online'
import { useService } from '../../shell/use-view-model'
import { footer } from './messages'

/**
 * Marks a planned activity that wasn't recorded as done, or as not done. For a repeating activity, only this day changes. Returns whether
 * the web service accepted the change; if not, the member is told.
 */
export async function markRecurringComplete(
  isManualComplete: boolean,
  activity: PlannedActivity,
  scheduling: Pick<CalendarSchedulingService, 'addOrUpdatePlannedActivity' | 'displayErrorBanner'>,
): Promise<boolean> {
  const { distance, duration, notes, stressEstimateType, stressEstimateValue } = activity
  const asPlanned = {
    actualDistance: distance,
    actualDuration: duration,
    actualNotes: notes,
    actualStressEstimateType: stressEstimateType,
    actualStressEstimateValue: stressEstimateValue,
  }
  const changed = activity.clone({ isManualComplete, ...(isManualComplete && asPlanned) })
  const options = activity.isRecurring
    ? { scope: RecurrenceEditScope.ThisOnly, metrics: activity.recurrenceMetrics }
    : { optimisticUpdate: true }
  const { status, error } = await scheduling.addOrUpdatePlannedActivity(changed, options)
  if (status === RequestStatus.Error) scheduling.displayErrorBanner(String(error))
  return status !== RequestStatus.Error
}

/**
 * True if the member can mark the planned activity as done. Inside workouts become complete only by riding them, and no activity can be
 * marked before its day.
 */
export const canMarkComplete = ({ date, isOpenRide, workout, workoutId }: PlannedActivity, today: PlannedActivity['date'] | null) =>
  !!today && date <= today && (isOpenRide || workoutId === null || !!workout?.isOutside)

export const MarkCompleteButton = observer(({ activity, isDisabled }: { activity: PlannedActivity; isDisabled?: boolean }) => {
  const scheduling = useService(CalendarSchedulingService)
  const { todaysDate } = useService(MemberService)
  const { trackClick } = use(ScreenServicesContext)
  const [isSaving, setSaving] = useState(false)
  const [saved] = useState(() => new SavedConfirmation())
  useEffect(() => saved.dispose, [saved])
  const { isManualComplete } = activity
  const onClickCapture = useOwnClicks(isManualComplete)
  if (!canMarkComplete(activity, todaysDate)) return null
  const save = async () => {
    setSaving(true)
    try {
      saved.set(await markRecurringComplete(!isManualComplete, activity, scheduling))
    } finally {
      setSaving(false)
    }
  }
  return (
    <Place>
      <OpacityFade show={!saved.shown}>
        <Button
          level="large"
          variant={isManualComplete ? 'secondary' : 'primary'}
          disabled={isDisabled}
          isLoading={isSaving}
          onClickCapture={onClickCapture}
          onClick={() => {
            trackClick(isManualComplete ? 'mark_as_incomplete' : 'mark_as_complete')
            runIfOnline(save)
          }}
        >
          {translate(isManualComplete ? footer.markIncomplete : footer.markComplete)}
        </Button>
      </OpacityFade>
      <Middle>
        <SavedMessage static show={saved.shown} />
      </Middle>
    </Place>
  )
})

const Place = kitElement('div')({ position: 'relative', minWidth: 0 })
const Middle = kitElement('div')({ position: 'absolute', inset: 0, display: 'grid', placeItems: 'center', pointerEvents: 'none' })
