import { observer } from 'mobx-react-lite'
import { OnlineService } from '../../../../api/online'
import { translate } from '../../../../members/locale/catalog'
import type { PlannedActivity } from '../../../../planning/planned-activity'
import { Button } from '../../../kit/buttons'
import { plannedFtpTest } from '../../../postride/ai-ftp/availability'
import { useAiFtp } from '../../../postride/ai-ftp/provider'
import { useService } from '../../../shell/use-view-model'
import { planButtons } from '../../cards/messages'

/** Button that estimates the member's threshold power (FTP) from past rides, so that they needn't ride the planned test. */
export const FtpEstimateButton = observer(function FtpEstimateButton({ test }: { test: PlannedActivity }) {
  const { isOnline } = useService(OnlineService)
  const { orchestrator } = useAiFtp()
  if (!isOnline) return null
  return (
    <Button
      variant="secondary"
      style={{ justifySelf: 'start' }}
      onClick={() => orchestrator.initAiFtpWorkflow('calendar-card', plannedFtpTest(test))}
    >
      {translate(planButtons.estimate)}
    </Button>
  )
})
