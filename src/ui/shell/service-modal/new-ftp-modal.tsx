import { observer } from 'mobx-react-lite'
import { type ComponentType, useEffect, useState } from 'react'
import { percentChange, percentChangeColour, percentChangeSign } from '../../../domain/helpers/numbers'
import { translate } from '../../../members/locale/catalog'
import { Button } from '../../kit/buttons'
import { ArrowTailRightIcon } from '../../kit/icons/icons'
import { kitElement } from '../../kit/kit-element'
import { ConfettiOverlay } from '../../kit/motion/confetti-overlay'
import { AnimatedCount, FormattedNumber } from '../../kit/motion/numbers'
import { FadeTransition, SlideFadeTransition } from '../../kit/motion/transitions'
import { Heading, Paragraph } from '../../kit/text'
import { colorPalette } from '../../kit/tokens'
import { useService } from '../use-view-model'
import { messages } from './messages'
import { ModalService } from './modal-service'

interface FtpChange {
  /** The present FTP in watts. */
  currentFtp: number
  suggestedFtp: number
}

interface Answers {
  /**
   * Called when the member accepts the new FTP; the function below is called when they refuse it. If they are missing, the callbacks of the
   * window that has opened the dialog are called.
   */
  acceptNewFtp?: () => void
  rejectNewFtp?: () => void
}

export interface NewFtpModalProps extends FtpChange, Answers {
  /** Heights in pixels of the dialog's three parts. */
  heights?: { header: number; body: number; buttons: number }
  Header?: ComponentType<{ count: number }>
  Body?: ComponentType<FtpChange>
  Buttons?: ComponentType<Answers>
}

/** Dialog that presents the FTP from an FTP test, and asks whether to use it from now on. */
export function NewFtpModal({
  currentFtp,
  suggestedFtp,
  acceptNewFtp,
  rejectNewFtp,
  heights = { header: 120, body: 20, buttons: 40 },
  Header = SuggestedFtpHeader,
  Body = SuggestedFtpValue,
  Buttons = NewFtpButtons,
}: NewFtpModalProps) {
  const { isHeaderShown, count, hasConfetti, isChangeShown, areButtonsShown } = useFtpRevealSequence(currentFtp, suggestedFtp)
  return (
    <ConfettiOverlay runConfetti={hasConfetti}>
      <Column>
        <div style={{ height: heights.header }}>
          <SlideFadeTransition show={isHeaderShown} direction={1} shrinkSpace={false}>
            <div>
              <Header count={count} />
            </div>
          </SlideFadeTransition>
        </div>
        <div style={{ minHeight: heights.body, marginTop: 20 }}>
          <SlideFadeTransition show={isChangeShown} direction={1} shrinkSpace={false}>
            <div>
              <Body currentFtp={currentFtp} suggestedFtp={suggestedFtp} />
            </div>
          </SlideFadeTransition>
        </div>
        <div style={{ height: heights.buttons, marginTop: 80 }}>
          <FadeTransition show={areButtonsShown} shrinkSpace={false}>
            <div>
              <Buttons acceptNewFtp={acceptNewFtp} rejectNewFtp={rejectNewFtp} />
            </div>
          </FadeTransition>
        </div>
      </Column>
    </ConfettiOverlay>
  )
}

/** Shows the parts of the dialog one after another: heading, new FTP, buttons. An increase starts with confetti. */
function useFtpRevealSequence(currentFtp: number, suggestedFtp: number) {
  const [state, setState] = useState({ isHeaderShown: false, count: 0, hasConfetti: false, isChangeShown: false, areButtonsShown: false })
  // biome-ignore lint/correctness/useExhaustiveDependencies: it isn't repeated for other numbers.
  useEffect(() => {
    const hasRisen = suggestedFtp > currentFtp
    const steps: [at: number, step: Partial<typeof state>][] = [
      [500, { isHeaderShown: true }],
      [750, { count: suggestedFtp }],
      [3950, { hasConfetti: hasRisen }],
      [hasRisen ? 5950 : 2750, { isChangeShown: true }],
      [hasRisen ? 7150 : 3950, { areButtonsShown: true }],
    ]
    const timers = steps.map(([at, step]) => setTimeout(() => setState((before) => ({ ...before, ...step })), at))
    return () => timers.forEach(clearTimeout)
  }, [])
  return state
}

export const SuggestedFtpHeader = observer(({ count }: { count: number }) => (
  <>
    <Heading level={4} tag="h1">
      {translate(messages.newFtp)}
    </Heading>
    <Watts tag="p">
      <AnimatedCount count={count} toFixed={0} />
    </Watts>
  </>
))

export const SuggestedFtpValue = observer(({ currentFtp, suggestedFtp }: FtpChange) => (
  <Baseline>
    <Paragraph level="small">
      {translate(messages.currentFtp)} {currentFtp}
    </Paragraph>
    <ArrowTailRightIcon size={16} color="grey12" style={{ margin: '0 8px', alignSelf: 'center' }} />
    <Paragraph level="small" weight="bold" color="grey15">
      {suggestedFtp}&nbsp;
    </Paragraph>
    <Paragraph level="small" weight="semibold">
      (<ChangeInPercent currentFtp={currentFtp} suggestedFtp={suggestedFtp} />)
    </Paragraph>
  </Baseline>
))

/** Shows by how many percent the FTP changes, such as "+2.5%", in the font size of the surrounding text. */
export const ChangeInPercent = ({ currentFtp, suggestedFtp }: FtpChange) => {
  const change = Math.abs(percentChange(currentFtp, suggestedFtp))
  return (
    <b style={{ color: colorPalette[percentChangeColour(currentFtp, suggestedFtp)] }}>
      {percentChangeSign(currentFtp, suggestedFtp)}
      <FormattedNumber value={change} format={Number.isInteger(change) ? undefined : { maximumFractionDigits: 1 }} />%
    </b>
  )
}

export const NewFtpButtons = observer(({ acceptNewFtp, rejectNewFtp }: Answers) => {
  const { primaryAction, secondaryAction } = useService(ModalService)
  return (
    <Buttons>
      <Button variant="secondary" onClick={rejectNewFtp ?? secondaryAction}>
        {translate(messages.discard)}
      </Button>
      <Button onClick={acceptNewFtp ?? primaryAction}>{translate(messages.accept)}</Button>
    </Buttons>
  )
})

const Column = kitElement('div')({ display: 'flex', flexDirection: 'column', alignItems: 'center', textAlign: 'center' })
const Watts = kitElement(Heading)({ margin: '24px 0', fontSize: 54, lineHeight: 1, fontWeight: 600, fontVariantNumeric: 'tabular-nums' })
const Baseline = kitElement('div')({ display: 'flex', justifyContent: 'center', alignItems: 'baseline' })
const Buttons = kitElement('div')({ display: 'flex', justifyContent: 'center', gap: 8 })
