import { DateTime, Duration } from 'luxon'
import { observer } from 'mobx-react-lite'
import { useEffect, useRef, useState } from 'react'
import type { SelectInstance } from 'react-select'
import { timeOfDayLabel, timeTextToMilliseconds } from '../../../../domain/helpers/dates'
import { displayLanguage, translate } from '../../../../members/locale/catalog'
import { messages } from '../messages'
import { SearchSelect } from './search-select'
import { readTypedTime, timesFor } from './start-times'

export interface StartTimePickerProps {
  /** Milliseconds since midnight. */
  value?: number | null
  onChange: (value: number | null) => void
  disabled?: boolean
  placeholder?: string
  /** Of the entry for no start time. */
  defaultLabel?: string
  className?: string
}

interface TimeOption {
  /** "6:30 pm", or nothing for no start time. */
  value: string
  label: string
}

/** The entry reads "18:30" where the language has no "pm". */
const optionOf = (time: string): TimeOption => ({
  value: time,
  label: DateTime.fromMillis(Number(timeTextToMilliseconds(time)), { zone: 'utc' })
    .toLocaleString(DateTime.TIME_SIMPLE, { locale: displayLanguage() })
    .toLowerCase(),
})

/** A list of times of day, which also takes typed ones. */
export const StartTimePicker = observer(function StartTimePicker({
  value,
  onChange,
  disabled,
  placeholder = translate(messages.selectStartTime),
  defaultLabel = translate(messages.selectStartTime),
  className,
}: StartTimePickerProps) {
  const list = useRef<SelectInstance<TimeOption, false>>(null)
  const [typed, setTyped] = useState('')
  /** Choosing an entry empties the text and may leave the field at once, before this is drawn again. */
  const typedNow = useRef(typed)
  const times = timesFor(typed)
  const choose = (time: string | undefined) => onChange(time ? Number(timeTextToMilliseconds(time)) : null)

  // Nothing more can come, so leaving the field saves a key.
  const isFinished = readTypedTime(typed)?.isAmbiguous === false
  useEffect(() => {
    if (isFinished) list.current?.blur()
  }, [isFinished])

  return (
    <SearchSelect<TimeOption>
      ref={list}
      className={className}
      label={translate(messages.startTime)}
      aria-label={translate(messages.selectStartTime)}
      isDisabled={disabled}
      hasError={times.length === 0}
      isClearable
      backspaceRemovesValue={false}
      // Leaving an open list would choose its first entry, and so clear a time that isn't a quarter hour.
      tabSelectsValue={false}
      placeholder={placeholder}
      noOptionsMessage={() => translate(messages.invalidTime)}
      options={[...(typed ? [] : [{ value: '', label: defaultLabel }]), ...times.map(optionOf)]}
      filterOption={null}
      value={typeof value === 'number' ? optionOf(timeOfDayLabel(Duration.fromMillis(value))) : null}
      onChange={(option) => choose(option?.value)}
      inputValue={typed}
      // The list empties its text field when it loses the focus, after `onBlur`.
      onInputChange={(text) => {
        typedNow.current = text
        setTyped(text)
      }}
      onBlur={() => {
        const left = readTypedTime(typedNow.current)
        if (left) choose(left.time)
      }}
    />
  )
})
