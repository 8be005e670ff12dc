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
  /** Start time in milliseconds since midnight. */
  value?: number | null
  onChange: (value: number | null) => void
  disabled?: boolean
  placeholder?: string
  /** Label of the list's entry that stands for no start time. */
  defaultLabel?: string
  className?: string
}

interface TimeOption {
  /** A start time such as "6:30 pm", or an empty text for no start time. */
  value: string
  label: string
}

/** A list entry for a time such as "6:30 pm". Its label is "18:30" in languages without "pm". */
const optionOf = (time: string): TimeOption => ({
  value: time,
  label: DateTime.fromMillis(Number(timeTextToMilliseconds(time)), { zone: 'utc' })
    .toLocaleString(DateTime.TIME_SIMPLE, { locale: displayLanguage() })
    .toLowerCase(),
})

/** A list of start times for a planned activity. The member can also type a time. */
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
  /**
   * The text typed last. The state `typed` may be outdated, as choosing an entry clears the text and can leave the field before the next
   * render.
   */
  const typedNow = useRef(typed)
  const times = timesFor(typed)
  const choose = (time: string | undefined) => onChange(time ? Number(timeTextToMilliseconds(time)) : null)

  // Once the typed time is complete, the field loses the focus by itself, which saves the member a key.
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
      // By default, the Tab key chooses the highlighted entry of an open list. That may be the first one, which clears the start time.
      tabSelectsValue={false}
      placeholder={placeholder}
      noOptionsMessage={() => translate(messages.invalidTime)}
      options={[...(typed ? [] : [{ value: '', label: defaultLabel }]), ...times.map(optionOf)]}
      filterOption={null}
      value={typeof value === 'number' ? optionOf(timeOfDayLabel(Duration.fromMillis(value))) : null}
      onChange={(option) => choose(option?.value)}
      inputValue={typed}
      // When the field loses the focus, the list calls `onBlur` first and clears the typed text only afterwards. So `onBlur` still finds
      // the text.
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
