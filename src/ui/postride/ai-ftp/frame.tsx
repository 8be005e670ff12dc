import { observer } from 'mobx-react-lite'
import type { ComponentPropsWithRef, ReactNode } from 'react'
import { translate } from '../../../members/locale/catalog'
import { Button, disabledLook, UnstyledButton } from '../../kit/buttons'
import { focusVisibleRing } from '../../kit/focus'
import { kitElement } from '../../kit/kit-element'
import { Heading, Paragraph } from '../../kit/text'
import { colorPalette, fontFamily } from '../../kit/tokens'
import { messages } from './messages'

// Shared parts of the detection's screens.

interface StepPageProps {
  /** Width of the page in pixels. In narrower windows it takes the whole width. */
  width?: number
  heading?: string
  /** Content above the heading. */
  top?: ReactNode
  children?: ReactNode
}

/** CSS length of the space between the parts of a page. It shrinks in low windows, so that nothing has to be scrolled. */
export const space = 'min(40px, 4vh)'

export const StepPage = ({ width = 500, heading, top, children }: StepPageProps) => (
  <Column style={{ width }}>
    {top}
    {heading && (
      <Heading level={4} tag="h1" color="white" style={{ marginBottom: 16 }}>
        {heading}
      </Heading>
    )}
    {children}
  </Column>
)

const Column = kitElement('div')({
  display: 'flex',
  flexDirection: 'column',
  alignItems: 'center',
  boxSizing: 'border-box',
  maxWidth: '100%',
  padding: `${space} 24px 24px`,
  margin: 'auto',
  textAlign: 'center',
})

export const Text = kitElement(Paragraph)({ marginBottom: space })

export const Buttons = kitElement('div')({
  display: 'flex',
  flexDirection: 'column',
  alignItems: 'center',
  gap: 16,
  maxWidth: '100%',
})

export const ButtonRow = kitElement('div')({ display: 'flex', flexWrap: 'wrap', justifyContent: 'center', gap: 16, maxWidth: '100%' })

/** Button that looks like a link, for what few members choose. */
export const LinkButton = (props: ComponentPropsWithRef<'button'>) => <Underlined type="button" {...props} />

const Underlined = kitElement(UnstyledButton)(focusVisibleRing, disabledLook, ({ theme: { mode } }) => ({
  background: 'none',
  color: colorPalette[mode === 'dark' ? 'grey11' : 'grey7'],
  fontFamily,
  textDecoration: 'underline',
  '&:hover:enabled': { color: colorPalette[mode === 'dark' ? 'white' : 'black'] },
}))

/** Error below the buttons: the member's decision about the FTP couldn't be sent. */
export const FailureNote = observer(({ of }: { of: { readonly hasFailed: boolean } }) => (
  <Paragraph role="alert" level="small" color="red5" style={{ marginTop: of.hasFailed ? 16 : 0 }}>
    {of.hasFailed && translate(messages.failed)}
  </Paragraph>
))

interface DebugBarProps {
  /** View model of the screen. The debug bar is visible while an administrator has switched on the debug mode. */
  of: { readonly isDebugging: boolean; readonly isLoading: boolean }
  /** Click handlers of the buttons in the debug bar, by the text of the button. */
  actions: Record<string, () => unknown>
  /** Keeps the buttons of the debug bar enabled while the screen waits for the web service. */
  areAlwaysEnabled?: boolean
}

export const DebugBar = observer(({ of, actions, areAlwaysEnabled = false }: DebugBarProps) =>
  of.isDebugging ? (
    <ButtonRow style={{ gap: 12, padding: '24px 0 8px' }}>
      {Object.entries(actions).map(([name, act]) => (
        <Button key={name} variant="secondary" level="small" disabled={of.isLoading && !areAlwaysEnabled} onClick={() => void act()}>
          {name}
        </Button>
      ))}
    </ButtonRow>
  ) : null,
)
