import { observer } from 'mobx-react-lite'
import { use } from 'react'
import { translate } from '../../../members/locale/catalog'
import { DayStatusService } from '../../../planning/coaching/day-status'
import type { PlannedActivity } from '../../../planning/planned-activity'
import { Button } from '../../kit/buttons'
import { RouteHistoryContext } from '../../kit/window-frame/routes'
import { ScreenServicesContext } from '../../kit/window-frame/screen-services'
import { useService } from '../../shell/use-view-model'
import { openRedDayAlert } from '../day-status'
import { planButtons as messages } from './messages'

interface PlanButtonsProps {
  activity: PlannedActivity
  level: 'small' | 'large'
  /** Starts an estimate of the member's threshold power (FTP) from past rides. It can replace a planned FTP test. */
  estimate?: () => void
  canLoad: boolean
}

/** Buttons on a card for the next step with a planned workout, such as "Load Workout". */
export const PlanButtons = observer(({ activity: { id, workoutId }, level, estimate, canLoad }: PlanButtonsProps) => {
  const route = use(RouteHistoryContext)
  const { trackClick } = use(ScreenServicesContext)
  const day = useService(DayStatusService)
  const load = () => route.push(`/workoutplayer/${workoutId}?plannedActivityId=${id}`)
  return (
    <>
      {estimate && (
        <Button variant="secondary" level={level} onClick={estimate}>
          {translate(messages.estimate)}
        </Button>
      )}
      {canLoad && (
        <Button
          level={level}
          onClick={() => {
            trackClick('load_workout')
            if (day.isRedDayToday) openRedDayAlert(load)
            else load()
          }}
        >
          {translate(messages.load)}
        </Button>
      )}
    </>
  )
})
