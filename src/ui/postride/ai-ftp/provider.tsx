import { observer } from 'mobx-react-lite'
import { createContext, type ReactNode, use, useEffect, useMemo } from 'react'
import type { RideOutcome } from '../../../api/endpoints/ai-ftp-detection'
import { MessageBus } from '../../../core/bus/message-bus'
import { TaggedLoggerFactory } from '../../../core/logging/tagged-logger'
import { CyclingProgressionLevelService } from '../../../domain/progression/levels'
import { MemberService } from '../../../members/member-service'
import { ISyncService } from '../../../members/sync-requests'
import type { PostWorkoutDetection } from '../../../postride/ai-ftp/detection'
import { AiFtpService } from '../../../postride/ai-ftp/service'
import { AiFtpWorkflow } from '../../../postride/ai-ftp/workflow'
import { useServices } from '../../shell/use-view-model'

export interface AiFtp {
  readonly orchestrator: AiFtpWorkflow
  readonly aiFtpService: AiFtpService
  /** What the web service has found after a ride. Null when it can't be asked. */
  postWorkoutDetectionCheck(outcome: RideOutcome): Promise<PostWorkoutDetection | null>
  /** False when nobody knows, too. */
  hasSufficientRidesCheck(): Promise<boolean>
}

export const AiFtpWorkflowContext = createContext<AiFtp | null>(null)

export function useAiFtp(): AiFtp {
  const aiFtp = use(AiFtpWorkflowContext)
  if (!aiFtp) throw new Error('useAiFtp must be used within an AiFtpWorkflowProvider')
  return aiFtp
}

/** Lets the screens in it detect the member's FTP. Another member begins anew. */
export const AiFtpWorkflowProvider = observer(({ children }: { children?: ReactNode }) => {
  const services = useServices()
  const memberId = services.get(MemberService).current?.id
  // biome-ignore lint/correctness/useExhaustiveDependencies: a flow belongs to its member.
  const aiFtp = useMemo((): AiFtp => {
    const aiFtpService = services.get(AiFtpService)
    const orchestrator = new AiFtpWorkflow({
      aiFtpService,
      members: services.get(MemberService),
      levels: services.get(CyclingProgressionLevelService),
      sync: services.get(ISyncService),
      messageBus: services.get(MessageBus),
      log: services.get(TaggedLoggerFactory).makeTaggedLogger('AiFtpWorkflow'),
    })
    return {
      orchestrator,
      aiFtpService,
      postWorkoutDetectionCheck: (outcome) => aiFtpService.postWorkoutDetectionCheck(outcome),
      hasSufficientRidesCheck: () => aiFtpService.hasSufficientRidesCheck().catch(() => false),
    }
  }, [services, memberId])
  useEffect(() => () => aiFtp.orchestrator.dispose(), [aiFtp])
  return <AiFtpWorkflowContext value={aiFtp}>{children}</AiFtpWorkflowContext>
})
