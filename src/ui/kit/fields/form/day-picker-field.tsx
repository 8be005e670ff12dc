import { DateTime } from 'luxon'
import { type FocusEvent, type KeyboardEvent, useId, useState } from 'react'
import { flushSync } from 'react-dom'
import { kitElement } from '../../kit-element'
import { Layer } from '../../layers/layer'
import { usePlaceBeside } from '../../layers/place-beside'
import { currentTheme } from '../../theme/theme'
import { FormInput, type FormInputProps } from '../form-input'
import { dateFormat, dateLocale } from './date-format'
import { MonthCalendar } from './month-calendar'

export interface DayPickerFieldProps extends Omit<FormInputProps, 'value' | 'onChange' | 'type' | 'placeholder'> {
  /** Midnight of the chosen day. */
  value?: DateTime | null
  /** Called with midnight of the day in the member's time zone, or with undefined while the typed text is no date. */
  onChange: (date: DateTime | undefined) => void
  /** Passes midnight UTC to `onChange` instead. */
  emitAsUtc?: boolean
  onTextInputChange?: (text: string) => void
  /** The month that the calendar shows when it opens. Defaults to that of the chosen date, or the current one. */
  initialMonthDisplayed?: DateTime
}

/** A field for a date, which can be typed or chosen from a calendar. */
export function DayPickerField({
  value,
  onChange,
  emitAsUtc = false,
  onTextInputChange,
  initialMonthDisplayed,
  onBlur,
  ...props
}: DayPickerFieldProps) {
  const { locale, zone, translatableStrings: texts } = currentTheme()
  const format = dateFormat(dateLocale(locale, zone))
  /** What the member is typing into the date field. It may not be a date yet. */
  const [typed, setTyped] = useState<string>()
  const [isOpen, setOpen] = useState(false)
  const [field, setField] = useState<HTMLElement | null>(null)
  const pickerId = useId()
  const picker = usePlaceBeside(field, 'bottom-start', 4)

  const emit = ({ year, month, day }: DateTime) => onChange(DateTime.fromObject({ year, month, day }, { zone: emitAsUtc ? 'utc' : zone }))
  const type = (text: string) => {
    setTyped(text)
    // Koreans write "2026. 7. 4." or "2026. 7. 4", and keyboards for Japanese "２０２６／７／４". NFKC gives the usual characters.
    const plain = (any: string) => any.normalize('NFKC').replace(/\s|\.\s*$/g, '')
    const date = DateTime.fromFormat(plain(text), plain(format.typed))
    if (date.isValid) emit(date)
    else onChange(undefined)
    onTextInputChange?.(text)
  }
  const close = () => {
    setOpen(false)
    field?.querySelector('input')?.focus()
  }
  const choose = (day: DateTime) => {
    setTyped(undefined)
    close()
    emit(day)
    onTextInputChange?.(day.toFormat(format.shown))
  }
  const leave = ({ relatedTarget }: FocusEvent) => {
    if ([field, picker.element].some((element) => element?.contains(relatedTarget))) return
    setTyped(undefined)
    setOpen(false)
    onBlur?.()
  }
  const enterByKey = (event: KeyboardEvent) => {
    if (event.defaultPrevented || event.key !== 'ArrowDown' || !field?.contains(event.target as Node)) return
    event.preventDefault()
    flushSync(() => setOpen(true))
    document.querySelector<HTMLElement>(`#${CSS.escape(pickerId)} td [tabindex="0"]`)?.focus()
  }
  return (
    // These handlers get the events of the calendar popup as well: React passes them on to this element, although the popup is elsewhere in
    // the page.
    <Field ref={setField} onBlur={leave} onKeyDown={enterByKey}>
      <FormInput
        role="combobox"
        aria-haspopup="dialog"
        aria-expanded={isOpen}
        aria-controls={isOpen ? pickerId : undefined}
        autoComplete="off"
        {...props}
        type="date"
        placeholder={format.placeholder}
        value={typed ?? (value?.isValid ? value.toFormat(format.shown) : '')}
        onChange={type}
        onClick={() => setOpen(!props.isDisabled)}
      />
      {isOpen && (
        <Picker
          ref={picker.ref}
          close={close}
          id={pickerId}
          role="dialog"
          aria-label={texts.srChooseDate}
          // A tap beside the days gives the focus to the calendar itself. If the calendar couldn't have it, the whole date field would lose
          // the focus, which closes the calendar.
          tabIndex={-1}
          style={picker.style}
        >
          <MonthCalendar
            // Each new `key` makes the calendar show the month of the date that is being typed.
            key={value?.toISODate()}
            selected={value ?? undefined}
            month={(typed && value) || initialMonthDisplayed || value || DateTime.now().setZone(zone)}
            onSelect={choose}
          />
        </Picker>
      )}
    </Field>
  )
}

const Field = kitElement('div')({ width: '100%' })

const Picker = kitElement(Layer)({ width: 'max-content', outline: 'none', transition: 'none' })
