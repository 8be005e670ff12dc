import type { ReactNode } from 'react'
import { Radio, RadioGroup } from '../kit/fields/radio'
import { Toggle } from '../kit/fields/toggle'
import { kitElement } from '../kit/kit-element'
import { Heading, HorizontalRule, Paragraph } from '../kit/text'
import { paletteColorForMode } from '../kit/tokens'

// React components from which the pages of the settings are built.

interface SettingsSectionProps {
  heading: string
  text?: string
  children?: ReactNode
}

export const SettingsSection = ({ heading, text, children }: SettingsSectionProps) => (
  <Section>
    <Heading level={6} tag="h2">
      {heading}
    </Heading>
    {text && <Paragraph level="small">{text}</Paragraph>}
    <HorizontalRule style={{ marginTop: 8 }} />
    {children}
  </Section>
)

interface SettingRowProps {
  label: ReactNode
  /** Small grey text below the label. */
  detail?: ReactNode
  /** Id of the input element that the label belongs to. */
  id?: string
  /** The id of the label. */
  labelId?: string
  children?: ReactNode
}

/** Row of a settings page, with a label on the left and its switch or field on the right. */
export const SettingRow = ({ label, detail, id, labelId, children }: SettingRowProps) => (
  <Row>
    <Caption {...(id ? { tag: 'label' as const, htmlFor: id } : {})}>
      <Paragraph tag="span" id={labelId}>
        {label}
      </Paragraph>
      {detail && <Detail>{detail}</Detail>}
    </Caption>
    {children}
  </Row>
)

interface ToggleRowProps extends Pick<SettingRowProps, 'label' | 'detail'> {
  id: string
  /** The switch's test id without its ending, which is "Checked" or "UnChecked". */
  testId: string
  isOn: boolean
  isDisabled?: boolean
  onChange: (isOn: boolean) => void
}

export const ToggleRow = ({ id, testId, isOn, isDisabled, onChange, ...texts }: ToggleRowProps) => (
  <SettingRow id={id} labelId={`${id}-label`} {...texts}>
    <Toggle
      id={id}
      data-testid={testId + (isOn ? 'Checked' : 'UnChecked')}
      isChecked={isOn}
      isDisabled={isDisabled}
      onChange={() => onChange(!isOn)}
    />
  </SettingRow>
)

interface ChoiceRowProps<Value> extends Pick<SettingRowProps, 'label' | 'detail'> {
  /** The id of the label. */
  id: string
  choices: readonly { id: string; label: string; value: Value }[]
  chosen: Value
  isDisabled?: boolean
  onChange: (value: Value) => void
}

export const ChoiceRow = <Value,>({ id, choices, chosen, isDisabled, onChange, ...texts }: ChoiceRowProps<Value>) => (
  <SettingRow labelId={id} {...texts}>
    <Choices aria-labelledby={id}>
      {choices.map(({ id, label, value }) => (
        <Radio key={id} id={id} label={label} isChecked={value === chosen} isDisabled={isDisabled} onChange={() => onChange(value)} />
      ))}
    </Choices>
  </SettingRow>
)

const Section = kitElement('section')({ display: 'flex', flexDirection: 'column', gap: 4, '& + &': { marginTop: 40 } })

const Row = kitElement('div')({
  display: 'flex',
  alignItems: 'center',
  justifyContent: 'space-between',
  gap: 24,
  minHeight: 52,
  paddingBlock: 4,
})

const Caption = kitElement('div')({ display: 'flex', flexDirection: 'column', minWidth: 0, '&:is(label)': { cursor: 'pointer' } })

const Detail = kitElement('span')(({ theme: { mode } }) => ({
  display: 'flex',
  alignItems: 'center',
  gap: 4,
  color: paletteColorForMode('grey7', 'grey10', mode),
  fontSize: '1.2rem',
  lineHeight: '1.6rem',
}))

/** Radio buttons side by side. They wrap to several lines if their labels are long. */
const Choices = kitElement(RadioGroup)({ flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'flex-end', gap: '8px 24px' })
