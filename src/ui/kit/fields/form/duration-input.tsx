import { Duration } from 'luxon'
import { observer } from 'mobx-react-lite'
import { type ComponentPropsWithRef, Fragment, type KeyboardEvent, useState } from 'react'
import { translate } from '../../../../members/locale/catalog'
import { UnstyledButton } from '../../buttons'
import { ChevronDownIcon, ChevronUpIcon } from '../../icons/icons'
import { kitElement } from '../../kit-element'
import { currentTheme } from '../../theme/theme'
import { FieldFrame, InputElement, useFieldId } from '../field-frame'
import { fieldTextStyle } from '../field-styles'
import { messages } from './messages'

export interface DurationInputProps extends Pick<ComponentPropsWithRef<'div'>, 'ref' | 'className'> {
  value: Duration | null | undefined
  /** Called with the new duration, or with null if that's 0. */
  onChange?: (value: Duration | null) => void
  label?: string
  hasError?: boolean
}

const fields = [
  { unit: 'hours', most: 23, placeholder: 'HH', name: 'srHours' },
  { unit: 'minutes', most: 59, placeholder: 'MM', name: 'srMinutes' },
  { unit: 'seconds', most: 59, placeholder: 'SS', name: 'srSeconds' },
] as const

type Field = (typeof fields)[number]
type Parts = Record<Field['unit'], string>

/** Turns wide digits, which Japanese keyboards write, into the usual ones. The field itself keeps them, as the keyboard may still change them. */
const plain = (text: string) => text.normalize('NFKC')

const twoDigits = (value: number) => String(value).padStart(2, '0')

/** Splits a duration into hours, minutes and seconds. 30 hours don't become a day and 6 hours. */
function durationParts(duration: Duration | null | undefined): Parts {
  if (!duration) return { hours: '', minutes: '', seconds: '' }
  const { hours, minutes, seconds } = duration.shiftTo('hours', 'minutes', 'seconds')
  return { hours: twoDigits(hours), minutes: twoDigits(minutes), seconds: twoDigits(Math.floor(seconds)) }
}

/** A field for hours, minutes and seconds. Calls `onChange` when the member leaves one of the three or presses Enter. */
export const DurationInput = observer(function DurationInput({
  value,
  onChange,
  label = translate(messages.duration),
  hasError = false,
  className,
  ref,
}: DurationInputProps) {
  const { translatableStrings: texts } = currentTheme()
  const id = useFieldId(undefined, label)
  /** The hours, minutes and seconds that the member has typed, until they are passed to `onChange`. */
  const [draft, setDraft] = useState<Parts>()
  const parts = draft ?? durationParts(value)
  const length = value?.toMillis()
  const [knownLength, setKnownLength] = useState(length)
  if (length !== knownLength) {
    setKnownLength(length)
    setDraft(undefined)
  }

  const commit = (changed = draft) => {
    if (!changed || !onChange) return
    const [hours, minutes, seconds] = fields.map(({ unit }) => Number(plain(changed[unit])))
    const duration = Duration.fromObject({ hours, minutes, seconds })
    setDraft(undefined)
    onChange(duration.toMillis() > 0 ? duration : null)
  }
  const step = ({ unit, most }: Field, change: 1 | -1) => {
    const now = Number(plain(parts[unit]))
    if (change === 1 ? now < most : now > 0) commit({ ...parts, [unit]: twoDigits(now + change) })
  }
  const press = (field: Field) => (event: KeyboardEvent) => {
    if (event.key === 'Enter') commit()
    const change = ({ ArrowUp: 1, ArrowDown: -1 } as const)[event.key]
    if (!change) return
    event.preventDefault()
    step(field, change)
  }
  return (
    <FieldFrame id={id} label={label} hasError={hasError} className={className}>
      <Row ref={ref} role="group" aria-label={label}>
        {fields.map((field, index) => (
          <Fragment key={field.unit}>
            {index > 0 && ':'}
            <PartInput
              id={index === 0 ? id : undefined}
              aria-label={texts[field.name]}
              aria-invalid={hasError || undefined}
              inputMode="numeric"
              maxLength={2}
              placeholder={field.placeholder}
              value={parts[field.unit]}
              // Keeps letters out of the field. If they were refused only in `onChange`, the selected digits would no longer be selected.
              onBeforeInput={(event) => /\D/.test(plain(event.data ?? '')) && event.preventDefault()}
              onChange={({ target: { value: text } }) => {
                if (/^\d*$/.test(plain(text)) && Number(plain(text)) <= field.most) setDraft({ ...parts, [field.unit]: text })
              }}
              onFocus={(event) => event.target.select()}
              onBlur={() => commit()}
              onKeyDown={press(field)}
            />
            {/* These arrow buttons are hidden from screen readers, as the arrow keys do the same. */}
            <Steps aria-hidden>
              <UnstyledButton type="button" tabIndex={-1} onClick={() => step(field, 1)}>
                <ChevronUpIcon size={10} />
              </UnstyledButton>
              <UnstyledButton type="button" tabIndex={-1} onClick={() => step(field, -1)}>
                <ChevronDownIcon size={10} />
              </UnstyledButton>
            </Steps>
          </Fragment>
        ))}
      </Row>
    </FieldFrame>
  )
})

const Row = kitElement('span')(fieldTextStyle, {
  display: 'flex',
  alignItems: 'center',
  alignSelf: 'flex-end',
  height: 43,
  gap: 2,
  paddingInlineStart: 16,
})

const PartInput = kitElement(InputElement)({ width: 28, padding: 0, textOverflow: 'clip', 'span + &': { marginInlineStart: 6 } })

const Steps = kitElement('span')({
  display: 'flex',
  flexDirection: 'column',
  '& button': { display: 'flex', alignItems: 'center', justifyContent: 'center', width: 28, height: 20 },
})
