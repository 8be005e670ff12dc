import { observer } from 'mobx-react-lite'
import { type ReactNode, use, useId, useState } from 'react'
import { MessageBus } from '../../../core/bus/message-bus'
import { trackedAction } from '../../../core/tracked-action'
import type { ProjectedLevel } from '../../../domain/progression/zones'
import { MemberRole } from '../../../enums/member'
import { translate } from '../../../members/locale/catalog'
import { MemberService } from '../../../members/member-service'
import { MemberSettingKey } from '../../../members/setting-keys'
import { PlanService } from '../../../planning/coaching/current-plans'
import type { PostWorkoutDetection } from '../../../postride/ai-ftp/detection'
import { type AiFtpReminderDelay, offerAfterRide, type rideProgress } from '../../../postride/ai-ftp/offer'
import { ProgressBar } from '../../kit/feedback/progress-bar'
import { kitElement } from '../../kit/kit-element'
import { useMemberNow, useMemberSetting } from '../../shell/hooks'
import { useService, useServices } from '../../shell/use-view-model'
import { AiFtpAvailableCard, AiFtpCountdown, AiFtpReminderStatus, Notice, SpecialtyPhaseNotice } from './availability'
import { messages } from './messages'
import { AiFtpWorkflowContext } from './provider'

interface RideSummary {
  postWorkoutDetectionCheck: PostWorkoutDetection | null
  progressionLevels: readonly ProjectedLevel[]
  onNext: () => void
}

/**
 * Returns what the summary of a ride says about the rider's FTP, and the "Next" button. When a new FTP is offered, there's no such button:
 * the rider looks at the FTP or puts it off.
 */
export function useAiFtpAfterRide({ postWorkoutDetectionCheck: check, progressionLevels, onNext }: RideSummary): {
  next: { label: string; onClick: () => void } | null
  notices: ReactNode
} {
  const services = useServices()
  const aiFtp = use(AiFtpWorkflowContext)
  const { roles } = useService(MemberService)
  const [delay] = useMemberSetting(MemberSettingKey.AiFtpDelay)
  const [delayAfterNextWorkout, setDelayAfterNextWorkout] = useState(false)
  const isSimulation = roles.has(MemberRole.AiSimulation)
  const offer = offerAfterRide(check, { now: useMemberNow(), delay, delayAfterNextWorkout, isSimulation })
  const start = () => {
    const { detection, reason } = check?.detection ?? {}
    if (aiFtp && detection && reason !== undefined)
      aiFtp.orchestrator.initPostWorkoutAiFtpWorkflow('post-workout', detection, reason, progressionLevels, onNext)
  }
  /** Opens the page about the invalid weight or date of birth, because of which no FTP can be detected. */
  const verifyBiometrics = () => {
    if (!aiFtp || !check?.details) return onNext()
    const { orchestrator } = aiFtp
    orchestrator.cannotShowAiFtp(check.details, orchestrator.createContext('post-workout', null, { onQuit: onNext }))
  }
  const goOn = offer.leadsToAdjustment ? start : offer.needsBiometrics ? verifyBiometrics : onNext
  const putOff = (delayOption: AiFtpReminderDelay) => {
    const { isAdhocPlan: isAdHocPlan } = services.get(PlanService)
    void services.get(MessageBus).publish(trackedAction('AiFtpNotYet', { isAdHocPlan, delayOption }))
  }
  return {
    next: offer.canGoOn ? { label: translate(offer.isLast ? messages.finish : messages.next), onClick: goOn } : null,
    notices: (
      <Column>
        {offer.isOffered && <AiFtpAvailableCard onShowFtp={start} onDelay={putOff} setDelayAfterNextWorkout={setDelayAfterNextWorkout} />}
        {offer.nextAvailability && (
          <AiFtpCountdown
            countDownLabel={translate(messages.availableIn)}
            nextAiFtpAvailability={offer.nextAvailability}
            tooltipText={translate(messages.availableInText)}
          />
        )}
        {offer.isReminderShown && <AiFtpReminderStatus delayAfterNextWorkout={delayAfterNextWorkout} />}
        {offer.isInSpecialtyPhase && <SpecialtyPhaseNotice />}
        {offer.missingRides && <MissingRides {...offer.missingRides} />}
        {offer.needsBiometrics && <Notice>{translate(messages.verifyBiometrics)}</Notice>}
      </Column>
    ),
  }
}

const MissingRides = observer(({ progress, ...counts }: NonNullable<ReturnType<typeof rideProgress>>) => {
  const id = useId()
  return (
    <Progress>
      <Notice id={id} tooltipText={translate(messages.ridesMissingText, counts)}>
        {translate(messages.ridesMissing, counts)}
      </Notice>
      <ProgressBar percentComplete={progress} thickness={8} aria-labelledby={id} />
    </Progress>
  )
})

const Column = kitElement('div')({
  display: 'flex',
  flexDirection: 'column',
  alignItems: 'center',
  gap: 12,
  width: '100%',
  '&:empty': { display: 'none' },
})
const Progress = kitElement('div')({ display: 'flex', flexDirection: 'column', alignItems: 'center', gap: 8, width: 'min(480px, 100%)' })
