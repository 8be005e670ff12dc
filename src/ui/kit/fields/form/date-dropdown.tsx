import { DateTime, Info } from 'luxon'
import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import { displayLanguage, translate } from '../../../../members/locale/catalog'
import { kitElement } from '../../kit-element'
import { Select } from '../select/select'
import { messages } from './messages'

export interface DateDropdownProps {
  date: DateTime | null
  /** Called with midnight UTC of the chosen day, or with null while the three lists don't form a valid date. */
  onChange: (date: DateTime | null) => void
  /** Label above the list of months. */
  title: string
  hasError?: boolean
}

/** Month, day and year, as chosen in three lists. 0 means that nothing has been chosen yet. */
interface Parts {
  month: number
  day: number
  year: number
}

/**
 * Three lists to choose a date by month, day and year. Meant for dates that a calendar reaches only with many clicks, such as a date of
 * birth.
 */
export const DateDropdown = observer(({ date, onChange, title, hasError }: DateDropdownProps) => {
  const [parts, setParts] = useState(() => partsOf(date))
  const [given, setGiven] = useState(date)
  // If the parent component passes another date than the one chosen here, the lists change to that date.
  if (!isSame(date, given)) {
    setGiven(date)
    if (!isSame(date, dateOf(parts))) setParts(partsOf(date))
  }
  const thisYear = lastYear()
  const days = parts.month ? DateTime.utc(parts.year || thisYear, parts.month).daysInMonth! : 0
  const list = (part: keyof Parts, options: { value: number; label: string }[]) => ({
    id: `date-dropdown-${part}`,
    options,
    value: parts[part],
    hasError,
    onChange(value: number) {
      const chosen = { ...parts, [part]: value }
      setParts(chosen)
      onChange(dateOf(chosen))
    },
  })
  const monthNames = Info.months('long', { locale: displayLanguage() })
  return (
    <Lists>
      <Select
        label={title}
        {...list(
          'month',
          monthNames.map((label, at) => ({ value: at + 1, label })),
        )}
      />
      <Select label={noLabel} {...named(messages.day)} {...list('day', numbers(1, days))} />
      <Select label={noLabel} {...named(messages.year)} {...list('year', numbers(thisYear - yearsBack, thisYear))} />
    </Lists>
  )
})

const named = (message: string) => ({ 'aria-label': translate(message), placeholder: translate(message) })

/** An invisible label for a list, so that its text stands as low as that of the list beside it, which has a visible label. */
const noLabel = '\u00a0'

const numbers = (first: number, last: number) =>
  Array.from({ length: last - first + 1 }, (_, at) => ({ value: first + at, label: String(first + at) }))

function partsOf(date: DateTime | null): Parts {
  const { month, day, year } = date?.isValid ? date : { month: 0, day: 0, year: 0 }
  return { month, day, year }
}

function dateOf({ year, month, day }: Parts): DateTime | null {
  const date = DateTime.utc(year, month, day)
  return year >= lastYear() - yearsBack && year <= lastYear() && date.isValid ? date : null
}

const yearsBack = 100
const lastYear = () => DateTime.utc().year

const isSame = (one: DateTime | null, other: DateTime | null) => one?.toISODate() === other?.toISODate()

const Lists = kitElement('div')({ display: 'grid', gridTemplateColumns: '1.5fr 1fr 1.1fr', gap: 8, width: '100%' })
