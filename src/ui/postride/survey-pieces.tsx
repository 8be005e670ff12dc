import { observer } from 'mobx-react-lite'
import { type ComponentPropsWithRef, type CSSProperties, type ReactNode, useState } from 'react'
import { translate } from '../../members/locale/catalog'
import { Button, buttonReset, disabledLook } from '../kit/buttons'
import { ErrorText } from '../kit/fields/form/error-text'
import { Textarea } from '../kit/fields/text-area'
import { focusRingTransitions, focusVisibleRing } from '../kit/focus'
import { kitElement } from '../kit/kit-element'
import { ScrollBox } from '../kit/scroll-box'
import { Heading, Paragraph } from '../kit/text'
import { colorPalette, defaultTextColor, fontFamily, paletteColorForMode } from '../kit/tokens'
import { messages } from './messages'

interface SurveyOptionButtonProps extends ComponentPropsWithRef<'button'> {
  text: string
  isSelected: boolean
  /** Uses the lighter colours of side panels. Without it, the button has the colours of the survey after a ride. */
  isSidebar?: boolean
}

/** Button for one of several answers. */
export const SurveyOptionButton = ({ text, isSelected, isSidebar = false, children, ...props }: SurveyOptionButtonProps) => (
  <Option type="button" aria-pressed={isSelected} isSidebar={isSidebar} {...props}>
    <Mark />
    <span>{text}</span>
    {children}
  </Option>
)

const Mark = kitElement('span')({
  display: 'flex',
  flexShrink: 0,
  alignItems: 'center',
  justifyContent: 'center',
  boxSizing: 'border-box',
  width: 20,
  height: 20,
  border: `1px solid ${colorPalette.grey9}`,
  borderRadius: '50%',
  transition: 'border-color 200ms',
  '&::after': { content: '""', width: 8, height: 8, borderRadius: '50%', transition: 'background-color 200ms' },
})

/** Height that wet hands can hit. */
const Option = kitElement('button')<{ isSidebar: boolean }>(
  buttonReset,
  {
    display: 'flex',
    alignItems: 'center',
    gap: 12,
    width: '100%',
    maxWidth: 280,
    minHeight: 52,
    padding: '8px 12px',
    borderRadius: 4,
    fontFamily,
    fontSize: '1.6rem',
    fontWeight: 600,
    lineHeight: 1.25,
    textAlign: 'start',
    overflowWrap: 'anywhere',
    hyphens: 'auto',
    transition: `background-color 200ms,opacity 200ms,${focusRingTransitions}`,
  },
  ({ isSidebar, theme: { mode } }) => ({
    color: colorPalette[defaultTextColor(mode)],
    background: paletteColorForMode('grey14', isSidebar ? 'grey4' : 'grey3', mode),
    // While the mouse is over an answer, only the border of its radio button changes: a dot would look half selected.
    '&:hover:enabled > span:first-of-type': { borderColor: colorPalette[defaultTextColor(mode)] },
    '&[aria-pressed="true"]': {
      background: paletteColorForMode('grey12', isSidebar ? 'grey5' : 'grey4', mode),
      '& > span:first-of-type': { borderColor: colorPalette.red },
      '& > span:first-of-type::after': { background: colorPalette.red },
    },
  }),
  focusVisibleRing,
  disabledLook,
)

interface OtherReasonInputProps {
  /** Called with the typed text by the "Submit" button. The text field is read-only until the promise settles. */
  submitClick?: (text: string) => Promise<void>
  /** Called by the "Back" button. The buttons "Back" and "Submit" are shown only if there's a handler for each of them. */
  backClick?: () => void
  onTextChange?: (text: string) => void
  inputPlaceholder?: string
  /** Says why the typed text couldn't be saved. */
  error?: string
  /** Initial text. */
  text?: string
  style?: CSSProperties
}

/** Text field for an answer to the survey in the rider's own words. */
export const OtherReasonInput = observer(
  ({ submitClick, backClick, onTextChange, inputPlaceholder, error, text: given = '', style }: OtherReasonInputProps) => {
    const [text, setText] = useState(given)
    const [isSubmitting, setSubmitting] = useState(false)
    const submit = async () => {
      setSubmitting(true)
      await submitClick?.(text).finally(() => setSubmitting(false))
    }
    return (
      <Answer style={style}>
        <Textarea
          id="other-text"
          label={translate(messages.other)}
          placeholder={inputPlaceholder}
          value={text}
          readOnly={isSubmitting}
          hasError={error !== undefined}
          style={{ maxHeight: 244, overflow: 'auto' }}
          onChange={({ target }) => {
            setText(target.value)
            onTextChange?.(target.value)
          }}
        />
        {error && <ErrorText style={{ marginTop: 8 }}>{error}</ErrorText>}
        {submitClick && backClick && (
          <SurveyButtons>
            <Button variant="secondary" level="large" stretch="wide" disabled={isSubmitting} onClick={backClick}>
              {translate(messages.backToOptions)}
            </Button>
            <Button level="large" stretch="wide" isLoading={isSubmitting} disabled={text === ''} onClick={submit}>
              {translate(messages.submit)}
            </Button>
          </SurveyButtons>
        )}
      </Answer>
    )
  },
)

const Answer = kitElement('div')({ width: '100%' })

export const SurveyButtons = kitElement('div')({
  display: 'flex',
  flexWrap: 'wrap',
  justifyContent: 'center',
  gap: 16,
  marginTop: 24,
})

export const SurveyHeading = ({ text, subhead }: { text: string; subhead?: string }) => (
  <Above>
    <Heading level={3} tag="h1">
      {text}
    </Heading>
    {subhead && <Paragraph style={{ marginTop: 8 }}>{subhead}</Paragraph>}
  </Above>
)

const Above = kitElement('div')({ textAlign: 'center' })

/** Centres a page of the survey in its parent element, which needs a height of its own. */
export const SurveyLayout = ({ children }: { children: ReactNode }) => (
  <Centre>
    <Page>{children}</Page>
  </Centre>
)

/** Fills the window with a page of the survey, and adds a scrollbar if the page is higher. */
export const ScrollingSurveyLayout = ({ children }: { children: ReactNode }) => (
  <Window>
    <ScrollBox>
      <SurveyLayout>{children}</SurveyLayout>
    </ScrollBox>
  </Window>
)

const Centre = kitElement('div')({
  display: 'flex',
  flexDirection: 'column',
  alignItems: 'center',
  justifyContent: 'center',
  boxSizing: 'border-box',
  width: '100%',
  minHeight: '100%',
  padding: 24,
})

const Page = kitElement('div')({ width: '100%', maxWidth: 480 })

const Window = kitElement('div')({ width: '100%', height: '100%' })
