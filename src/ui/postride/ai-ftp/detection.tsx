import { keyframes } from '@emotion/react'
import { observer } from 'mobx-react-lite'
import { use, useEffect, useState } from 'react'
import { translate } from '../../../members/locale/catalog'
import type {
  AiFtpApiErrorViewModel,
  AiFtpBeforeRevealViewModel,
  AiFtpConstraintCheckViewModel,
  AiFtpDetectingViewModel,
} from '../../../postride/ai-ftp/steps'
import { Button } from '../../kit/buttons'
import { CheckmarkIcon, WarningIcon } from '../../kit/icons/icons'
import { kitElement } from '../../kit/kit-element'
import { LoadingSpinner } from '../../kit/spinner'
import { Paragraph } from '../../kit/text'
import { ScreenServicesContext } from '../../kit/window-frame/screen-services'
import { usePageView } from '../../shell/analytics'
import { runIfOnline } from '../../shell/online/when-online'
import { DebugBar, StepPage, space, Text } from './frame'
import { detectionSteps, messages } from './messages'
import { AiFtpDetectionValidityDays, LearnMoreLink } from './texts'

/** Milliseconds before a spinner appears while the web service checks whether an FTP can be detected. Most checks are faster. */
const patience = 500

export const AiFtpConstraintCheckScreen = observer(({ viewModel }: { viewModel: AiFtpConstraintCheckViewModel }) => {
  const [isSlow, setSlow] = useState(false)
  useEffect(() => {
    void viewModel.runCheck()
    const timer = setTimeout(() => setSlow(true), patience)
    return () => clearTimeout(timer)
  }, [viewModel])
  if (!isSlow) return null
  return (
    <StepPage>
      <LoadingSpinner />
      <DebugBar of={viewModel} actions={{ Continue: () => viewModel.readyForReveal() }} areAlwaysEnabled />
    </StepPage>
  )
})

export const AiFtpBeforeRevealScreen = observer(({ viewModel }: { viewModel: AiFtpBeforeRevealViewModel }) => {
  usePageView('aiftp_detect_my_ftp')
  const { trackClick } = use(ScreenServicesContext)
  const detect = () => {
    trackClick('detect_my_ftp')
    viewModel.beginDetection()
  }
  return (
    <StepPage width={488} heading={translate(messages.aiFtp)}>
      <Paragraph style={{ marginBottom: 16 }}>{translate(messages.aiFtpText)}</Paragraph>
      <Text level="small">
        {translate(messages.oftenEnough, { days: AiFtpDetectionValidityDays })} <LearnMoreLink />
      </Text>
      <Button level="large" isLoading={viewModel.isLoading} onClick={() => runIfOnline(detect)}>
        {translate(messages.detectMyFtp)}
      </Button>
      <DebugBar
        of={viewModel}
        actions={{
          'Force Reveal (increase)': () => viewModel.admin_reveal('increase'),
          'Force Reveal (no change)': () => viewModel.admin_reveal('not-changed'),
          'Force Reveal (decrease)': () => viewModel.admin_reveal('decrease'),
          'Force Failure': () => viewModel.admin_cannotUse(),
          'Api Error': () => viewModel.admin_api_error(),
        }}
      />
    </StepPage>
  )
})

const lines = [detectionSteps.workouts, detectionSteps.fitness, detectionSteps.levels, detectionSteps.ftp]

export const AiFtpDetectingScreen = observer(({ viewModel }: { viewModel: AiFtpDetectingViewModel }) => {
  usePageView('aiftp_detecting')
  useEffect(() => void viewModel.tryReveal(), [viewModel])
  const { linesDone, isLoading, ftp } = viewModel
  return (
    <StepPage heading={translate(messages.detecting)}>
      <Text>{translate(messages.detectingText)}</Text>
      <Lines role="status">
        {lines.map((line, at) => (
          <SuspenseMessageRow
            key={line}
            message={translate(line)}
            isVisible={linesDone >= at}
            isLoading={linesDone <= at || (isLoading && at === lines.length - 1)}
          />
        ))}
      </Lines>
      <DebugBar
        of={viewModel}
        actions={{ Continue: () => ftp && viewModel.revealFtp(), Restart: () => viewModel.admin_restartFetch() }}
        areAlwaysEnabled
      />
    </StepPage>
  )
})

interface SuspenseMessageRowProps {
  message: string
  isLoading?: boolean
  isVisible?: boolean
}

/** A line about the progress of the detection. It keeps its space while it's invisible. */
export const SuspenseMessageRow = ({ message, isLoading = true, isVisible = false }: SuspenseMessageRowProps) => (
  <Line>
    {isVisible && (
      <Entering>
        {isLoading ? <LoadingSpinner isDecorative size={20} /> : <CheckmarkIcon size={16} color="green3" />}
        <Paragraph tag="span">{message}</Paragraph>
      </Entering>
    )}
  </Line>
)

const Lines = kitElement('div')({ display: 'flex', flexDirection: 'column', gap: 24, maxWidth: '100%' })
const Line = kitElement('div')({ minWidth: 280, maxWidth: '100%', minHeight: 24 })
const enter = keyframes({ from: { opacity: 0, translate: '0 8px' } })
const Entering = kitElement('div')({
  display: 'grid',
  gridTemplateColumns: '20px 1fr',
  alignItems: 'center',
  justifyItems: 'start',
  gap: 16,
  textAlign: 'start',
  animation: `${enter} 200ms ease-out`,
})

export const AiFtpErrorScreen = observer(({ viewModel }: { viewModel: AiFtpApiErrorViewModel }) => (
  <StepPage top={<WarningIcon size={40} color="yellow" style={{ marginBottom: space }} />} heading={translate(messages.somethingWentWrong)}>
    <Text>{translate(messages.unplugged)}</Text>
    <Button level="large" isLoading={viewModel.isLoading} onClick={() => runIfOnline(() => viewModel.onTryAgain())}>
      {translate(messages.tryAgain)}
    </Button>
  </StepPage>
))
