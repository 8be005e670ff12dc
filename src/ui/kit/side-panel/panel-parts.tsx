import { observer } from 'mobx-react-lite'
import { type ComponentPropsWithRef, type ReactNode, useState } from 'react'
import { translate } from '../../../members/locale/catalog'
import { Button, UnstyledButton } from '../buttons'
import { focusVisibleRing } from '../focus'
import { kitElement } from '../kit-element'
import { Layer } from '../layers/layer'
import { Loader } from '../spinner'
import { Heading, Paragraph } from '../text'
import { SurfaceTheme } from '../theme/theme-provider'
import { widgetTheme } from '../theme/window-theme'
import { colorPalette, paletteColorForMode } from '../tokens'
import { messages } from './messages'

export interface SidePanelModalProps {
  headline: ReactNode
  text?: ReactNode
  children?: ReactNode
  /** True while the application does what the member has answered. */
  isLoading?: boolean
  primaryButtonText?: string
  onClickPrimary: () => void
  /** Called when the member clicks the cancel button. Without it, the question has only one button. */
  onClickSecondary?: () => void
  secondaryButtonText?: string
}

/** A question in the side panel, such as whether to delete something. */
export const SidePanelModal = observer((props: SidePanelModalProps) => {
  const { headline, text, children, isLoading, primaryButtonText, onClickPrimary, onClickSecondary, secondaryButtonText } = props
  return (
    <SidePanelModalFrame close={isLoading ? undefined : onClickSecondary}>
      {isLoading ? (
        <Loader />
      ) : (
        <>
          <Heading level={6} tag="h3">
            {headline}
          </Heading>
          {text && (
            <Paragraph level="small" style={{ maxWidth: 280 }}>
              {text}
            </Paragraph>
          )}
          {children}
          <Answers>
            {onClickSecondary && (
              <Button variant="secondary" data-testid="sidePanelModalCancelButton" onClick={onClickSecondary}>
                {secondaryButtonText ?? translate(messages.cancel)}
              </Button>
            )}
            <Button data-testid={`sidePanelModal${primaryButtonText ?? 'Delete'}Button`} onClick={onClickPrimary}>
              {primaryButtonText ?? translate(messages.delete)}
            </Button>
          </Answers>
        </>
      )}
    </SidePanelModalFrame>
  )
})

interface SidePanelModalFrameProps {
  /**
   * Called when the member presses Escape. Otherwise the key would close the side panel below and lose what the member has entered there.
   */
  close?: () => void
  children?: ReactNode
}

/** A box that covers the side panel and keeps the keyboard focus. */
export function SidePanelModalFrame({ close, children }: SidePanelModalFrameProps) {
  const [place, setPlace] = useState<HTMLElement | null>(null)
  return (
    <div ref={setPlace}>
      {place && (
        <SurfaceTheme mode={widgetTheme()}>
          <Cover host={place} holdsFocus close={close}>
            <Box>{children}</Box>
          </Cover>
        </SurfaceTheme>
      )}
    </div>
  )
}

const Cover = kitElement(Layer)({
  position: 'absolute',
  inset: 0,
  display: 'flex',
  alignItems: 'center',
  justifyContent: 'center',
  padding: 16,
  background: 'rgba(0,0,0,0.5)',
})

const Box = kitElement('div')(({ theme: { mode } }) => ({
  display: 'flex',
  flexDirection: 'column',
  alignItems: 'center',
  gap: 16,
  boxSizing: 'border-box',
  width: '100%',
  maxHeight: '100%',
  padding: '32px 20px',
  overflow: 'auto',
  textAlign: 'center',
  background: paletteColorForMode('white', 'grey3', mode),
}))

const Answers = kitElement('div')({ display: 'flex', flexWrap: 'wrap', justifyContent: 'center', gap: 12, maxWidth: '100%', marginTop: 16 })

/** The bar at the lower end of a side panel, with the panel's buttons. */
export const SidePanelFooter = ({ children, ...props }: ComponentPropsWithRef<'div'>) => (
  <Footer {...props}>
    <FooterContent>{children}</FooterContent>
  </Footer>
)

const Footer = kitElement('div')(({ theme: { mode } }) => ({
  position: 'relative',
  zIndex: 1,
  display: 'flex',
  flexShrink: 0,
  padding: '12px 16px',
  background: paletteColorForMode('white', 'grey3', mode),
  boxShadow: '0 -2px 8px rgba(0,0,0,0.25)',
}))

const FooterContent = kitElement('div')({
  display: 'flex',
  flexWrap: 'wrap',
  flex: 1,
  alignItems: 'center',
  justifyContent: 'flex-end',
  gap: 12,
})

interface SelectableRowProps {
  text: ReactNode
  selected?: boolean
  onClick: () => void
  automationId?: string
}

/** One entry in a list from which the member chooses. */
export const SelectableRow = ({ text, selected, onClick, automationId }: SelectableRowProps) => (
  <Row id={automationId} type="button" aria-pressed={selected} onClick={onClick}>
    <Paragraph tag="span" level="small">
      {text}
    </Paragraph>
  </Row>
)

const Row = kitElement(UnstyledButton)(focusVisibleRing, ({ theme: { mode } }) => ({
  display: 'block',
  width: '100%',
  padding: '11px 16px',
  textAlign: 'start',
  background: 'transparent',
  '&:hover, &[aria-pressed="true"]': { background: colorPalette[mode === 'dark' ? 'grey5' : 'grey13'] },
}))
