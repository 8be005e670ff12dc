import { observer } from 'mobx-react-lite'
import { useEffect } from 'react'
import { AiFtpDetectionReason } from '../../../enums/ai-ftp'
import { translate } from '../../../members/locale/catalog'
import type { AiFtpRevealViewModel } from '../../../postride/ai-ftp/steps'
import { Button } from '../../kit/buttons'
import { ArrowTailRightIcon } from '../../kit/icons/icons'
import { kitElement } from '../../kit/kit-element'
import { ProgressionsChart } from '../../kit/levels/progressions-chart'
import { ProgressionsChartLegend } from '../../kit/levels/progressions-chart-legend'
import { ConfettiOverlay } from '../../kit/motion/confetti-overlay'
import { Heading, Paragraph } from '../../kit/text'
import { runIfOnline } from '../../shell/online/when-online'
import { ChangeInPercent } from '../../shell/service-modal/new-ftp-modal'
import { RiderLevelsFtpHeader, toProgressionChartRows } from '../levels-panel'
import { Buttons, DebugBar, FailureNote, LinkButton, StepPage, space, Text } from './frame'
import { messages } from './messages'
import { revealTextsOf } from './texts'

type Props = { viewModel: AiFtpRevealViewModel }
type Texts = ReturnType<typeof revealTextsOf>

/** Presents a newly detected FTP and asks whether to accept it. */
export const AiFtpRevealScreen = observer(({ viewModel }: Props) => {
  useEffect(() => void viewModel.markFtpAsViewed(), [viewModel])
  const { ftp, reason, aiFtpModelVersion: modelVersion, status, isLoading } = viewModel
  const texts = revealTextsOf({ firstName: viewModel.state.context.firstName, ftp, reason, modelVersion })
  const isTop = reason === AiFtpDetectionReason.SpecialtyPhaseMaxedOutProgressionLevels
  const Layout = isTop ? TopOfProgression : viewModel.isExcludedViewedFtpReason ? Adjustment : Estimate
  // Refusing an adjustment by 2 % needs a connection. Refusing another FTP first opens a question, which needs none.
  const reject = () => (viewModel.isExcludedViewedFtpReason ? runIfOnline(() => viewModel.rejectFtp()) : void viewModel.rejectFtp())
  return (
    <StepPage width={isTop ? 916 : 548}>
      <Layout viewModel={viewModel} texts={texts} />
      <Buttons>
        {/* The pressed button stays enabled while the decision is sent. If it were disabled, it would lose the focus, and riders couldn't
            try again by keyboard. */}
        <Button
          level="large"
          isLoading={status === 'accepting'}
          disabled={isLoading && status !== 'accepting'}
          onClick={() => runIfOnline(() => viewModel.acceptFtp())}
        >
          {texts.acceptLabel}
        </Button>
        {texts.rejectLabel && (
          <LinkButton disabled={isLoading && status !== 'rejecting'} onClick={reject}>
            {texts.rejectLabel}
          </LinkButton>
        )}
      </Buttons>
      <FailureNote of={viewModel} />
      <DebugBar
        of={viewModel}
        actions={{
          'It Was Time': () => viewModel.admin_it_was_time(),
          '2% Increase': () => viewModel.admin_2_percent_increase(),
          '2% Decrease': () => viewModel.admin_2_percent_decrease(),
        }}
      />
    </StepPage>
  )
})

const Estimate = observer(({ viewModel: { ftp }, texts }: Props & { texts: Texts }) => {
  const isRise = ftp.changeType === 'increase'
  return (
    <ConfettiOverlay key={ftp.changeType} runConfetti={isRise} confettiDelay={500}>
      <div style={{ marginBottom: space }}>
        <Paragraph level="small" style={{ marginBottom: 4 }}>
          {texts.ftpHeading}
        </Paragraph>
        <Heading level={1} tag="p" color="white" style={{ marginBottom: 8 }}>
          {ftp.suggested}
          {isRise && '!'}
        </Heading>
        <FtpChangeDisplay currentFtp={ftp.current} suggestedFtp={ftp.suggested} />
      </div>
      <Title>{texts.heading}</Title>
      <Text>{texts.body}</Text>
    </ConfettiOverlay>
  )
})

const Adjustment = observer(({ viewModel: { ftp }, texts }: Props & { texts: Texts }) => (
  <>
    <Title>{texts.heading}</Title>
    <Paragraph style={{ marginBottom: 28 }}>
      {texts.body} {texts.body2}
    </Paragraph>
    <Row>
      <Heading level={8} tag="h2" color="white">
        {texts.ftpHeading}
      </Heading>
      <FtpChangeDisplay currentFtp={ftp.current} suggestedFtp={ftp.suggested} isLarge />
    </Row>
  </>
))

const TopOfProgression = observer(({ viewModel, texts }: Props & { texts: Texts }) => {
  const { ftp, postWorkoutProgressionLevels: levels } = viewModel
  return (
    <>
      <Title style={{ marginBottom: 0 }}>{texts.heading}</Title>
      <Halves>
        {levels && (
          <div>
            <ChartHeader>
              <RiderLevelsFtpHeader ftp={ftp.current} />
              <ProgressionsChartLegend showNewLevel showNewLevelLabel={translate(messages.level)} />
            </ChartHeader>
            <ProgressionsChart data={toProgressionChartRows(levels, ({ displayFinalLevel }) => displayFinalLevel >= 9)} />
          </div>
        )}
        <Explanation>
          <Heading level={8} tag="h2" color="white" style={{ marginBottom: 8 }}>
            {texts.ftpHeading}
          </Heading>
          <FtpChangeDisplay currentFtp={ftp.current} suggestedFtp={ftp.suggested} isLarge />
          <Paragraph level="small" style={{ margin: '24px 0 16px' }}>
            {texts.body}
          </Paragraph>
          <Paragraph level="small">{texts.body2}</Paragraph>
        </Explanation>
      </Halves>
    </>
  )
})

interface FtpChangeDisplayProps {
  /** The present FTP in watts. */
  currentFtp: number
  suggestedFtp: number
  isLarge?: boolean
}

/** Shows how the FTP changes, such as "250 → 255 (+2%)". */
export const FtpChangeDisplay = ({ currentFtp, suggestedFtp, isLarge = false }: FtpChangeDisplayProps) => {
  const size = isLarge ? { fontSize: '1.8rem', lineHeight: '2.4rem' } : undefined
  return (
    <Change>
      <Paragraph tag="span" level="small" weight={isLarge ? 'normal' : 'semibold'} style={size}>
        {currentFtp}
      </Paragraph>
      <ArrowTailRightIcon size={isLarge ? 16 : 12} style={{ marginInline: isLarge ? 12 : 6 }} />
      <Paragraph tag="span" level="small" weight="semibold" style={size}>
        {suggestedFtp}&nbsp;(
        <ChangeInPercent currentFtp={currentFtp} suggestedFtp={suggestedFtp} />)
      </Paragraph>
    </Change>
  )
}

const Title = ({ children, style }: { children: string; style?: object }) => (
  <Heading level={4} tag="h1" color="white" style={{ marginBottom: 16, ...style }}>
    {children}
  </Heading>
)

const Change = kitElement('div')({ display: 'inline-flex', alignItems: 'center', fontVariantNumeric: 'tabular-nums' })
const Row = kitElement('div')({
  display: 'flex',
  flexWrap: 'wrap',
  alignItems: 'center',
  justifyContent: 'center',
  gap: '8px 16px',
  marginBottom: space,
})
const Halves = kitElement('div')({
  display: 'flex',
  flexWrap: 'wrap',
  justifyContent: 'center',
  gap: '40px 80px',
  width: '100%',
  marginBlock: space,
  textAlign: 'start',
  '& > :not(:last-child)': { flex: '1 1 400px', minWidth: 0 },
})
const Explanation = kitElement('div')({ flex: '0 1 328px' })
const ChartHeader = kitElement('div')({
  display: 'flex',
  flexWrap: 'wrap',
  alignItems: 'flex-end',
  justifyContent: 'space-between',
  gap: 12,
  marginBottom: 16,
})
