import { observer } from 'mobx-react-lite'
import type { ComponentType } from 'react'
import { MemberRole } from '../../../enums/member'
import { translate } from '../../../members/locale/catalog'
import type { AiFtpStep, AiFtpWorkflow } from '../../../postride/ai-ftp/workflow'
import { Select } from '../../kit/fields/select/select'
import { Toggle } from '../../kit/fields/toggle'
import { kitElement } from '../../kit/kit-element'
import { FullScreenOverlay } from '../../kit/modal/full-screen-overlay'
import { Paragraph } from '../../kit/text'
import { RenderErrorBoundary } from '../../kit/window-frame/render-error-boundary'
import { RoleGate } from '../../shell/hooks'
import { AiFtpCannotUseScreen } from './cannot-use'
import { AiFtpBeforeRevealScreen, AiFtpConstraintCheckScreen, AiFtpDetectingScreen, AiFtpErrorScreen } from './detection'
import { messages } from './messages'
import { useAiFtp } from './provider'
import { AiFtpRejectionSurveyScreen } from './rejection-survey'
import { AiFtpResultScreen } from './result'
import { AiFtpRevealScreen } from './reveal'
import { FtpTestLink } from './workout-link'

/** Screens that lead a member through the detection of their FTP, one after the other. They cover the whole window. */
export const AiFtpFlowOverlay = observer(() => {
  const { orchestrator } = useAiFtp()
  if (orchestrator.step === 'idle') return null
  const quit = () => orchestrator.quit()
  return (
    <RenderErrorBoundary tag="AiFtpWorkflow" actionText={translate(messages.gotIt)} onDismissError={quit}>
      <FullScreenOverlay
        name={translate(messages.aiFtp)}
        onClose={orchestrator.canCloseFlow ? quit : undefined}
        // The first screen has only the close button. If that had the focus, pressing Enter twice would close what the first press has opened.
        focusesItself
      >
        <Column>
          <AiFtpStepView orchestrator={orchestrator} />
        </Column>
        {orchestrator.canTakeFtpTest && <FtpTestLink orchestrator={orchestrator} />}
        <AiFtpDebugControls orchestrator={orchestrator} />
      </FullScreenOverlay>
    </RenderErrorBoundary>
  )
})

interface Props {
  orchestrator: AiFtpWorkflow
}

const screens: Record<AiFtpStep, ComponentType<{ viewModel: any }>> = {
  checking_constraints: AiFtpConstraintCheckScreen,
  before_reveal: AiFtpBeforeRevealScreen,
  cannot_use_ai_ftp: AiFtpCannotUseScreen,
  detecting_ai_ftp: AiFtpDetectingScreen,
  reveal_ftp: AiFtpRevealScreen,
  rejection_survey: AiFtpRejectionSurveyScreen,
  after_decision: AiFtpResultScreen,
  api_error: AiFtpErrorScreen,
}

/** Shows the open screen of the detection. A new `key` remounts it when the same screen opens again with other data. */
export const AiFtpStepView = observer(({ orchestrator: { activeViewModel } }: Props) => {
  if (!activeViewModel) return null
  const Screen = screens[activeViewModel.state.step]
  return <Screen key={activeViewModel.key} viewModel={activeViewModel} />
})

const steps: [AiFtpStep, name: string][] = [
  ['api_error', 'Api Error'],
  ['before_reveal', 'Before Reveal'],
  ['cannot_use_ai_ftp', 'Cannot Use'],
  ['checking_constraints', 'Checking Constraints'],
  ['detecting_ai_ftp', 'Detecting AI Ftp'],
  ['reveal_ftp', 'Reveal Ftp'],
  ['after_decision', 'After Decision'],
  ['rejection_survey', 'Rejection Survey'],
]

/** Debug controls with which administrators open any screen of the detection, with sample data where it needs some. */
export const AiFtpDebugControls = observer(({ orchestrator }: Props) => (
  <RoleGate roles={MemberRole.Admin}>
    <Corner>
      <Toggle id="debug-mode-toggle" isChecked={orchestrator.isDebugging} onChange={() => orchestrator.toggleDebug()} />
      <Paragraph tag="label" htmlFor="debug-mode-toggle" level="small">
        Debug Mode
      </Paragraph>
      {orchestrator.isDebugging && orchestrator.state && (
        <div style={{ width: 200 }}>
          <Select
            id="debug-step-selector"
            aria-label="Step"
            options={steps.map(([value, label]) => ({ value, label }))}
            value={orchestrator.state.step}
            onChange={(step) => orchestrator.admin_navigateTo(step)}
          />
        </div>
      )}
    </Corner>
  </RoleGate>
))

const Column = kitElement('div')({
  flex: '1 0 auto',
  display: 'flex',
  flexDirection: 'column',
  alignItems: 'center',
  justifyContent: 'center',
  width: '100%',
})

const Corner = kitElement('div')({
  position: 'fixed',
  insetBlockStart: 20,
  insetInlineStart: 12,
  display: 'flex',
  alignItems: 'center',
  gap: 12,
  height: 34,
})
