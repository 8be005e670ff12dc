import { DateTime } from 'luxon'
import { DayPicker } from 'react-day-picker'
import { focusVisibleRing } from '../../focus'
import { ChevronLeftIcon, ChevronRightIcon } from '../../icons/icons'
import { kitElement } from '../../kit-element'
import { fitsWindow } from '../../layers/place-beside'
import { currentTheme } from '../../theme/theme'
import { colorPalette, defaultTextColor, fontFamily, paletteColorForMode } from '../../tokens'

interface MonthCalendarProps {
  selected?: DateTime
  /** Any day of the month that the calendar shows first. */
  month: DateTime
  onSelect: (day: DateTime) => void
}

/** A month's calendar to choose a day from, with buttons for other months. */
export function MonthCalendar({ selected, month, onSelect }: MonthCalendarProps) {
  const { locale, zone, translatableStrings: texts } = currentTheme()
  const write = (date: Date, format: string) => DateTime.fromJSDate(date).setLocale(locale).toFormat(format)
  return (
    <Calendar>
      <DayPicker
        mode="single"
        required
        selected={selected && dayOf(selected)}
        onSelect={(day) => onSelect(DateTime.fromJSDate(day))}
        defaultMonth={dayOf(month)}
        today={dayOf(DateTime.now().setZone(zone))}
        weekStartsOn={1}
        navLayout="around"
        dir={document.dir}
        formatters={{
          formatCaption: (date) => write(date, 'LLLL yyyy'),
          formatWeekdayName: (date) => write(date, 'ccc'),
        }}
        labels={{
          labelGrid: (date) => write(date, 'LLLL yyyy'),
          labelWeekday: (date) => write(date, 'cccc'),
          labelDayButton: (date, { today }) => write(date, 'DDDD') + (today ? `, ${texts.today}` : ''),
          labelPrevious: () => texts.srPreviousMonth,
          labelNext: () => texts.srNextMonth,
        }}
        components={{ Chevron }}
      />
    </Calendar>
  )
}

const Chevron = ({ orientation }: { orientation?: string }) =>
  orientation === 'left' ? <ChevronLeftIcon size={14} /> : <ChevronRightIcon size={14} />

/**
 * Converts a day for the calendar library, which knows only the computer's time zone. The date stays the same, whatever time zone it was
 * in.
 */
const dayOf = ({ year, month, day }: DateTime) => new Date(year, month - 1, day)

const Calendar = kitElement('div')(fitsWindow, ({ theme }) => ({
  padding: 16,
  borderRadius: 4,
  background: paletteColorForMode('white', 'grey4', theme.mode),
  boxShadow: '0 4px 16px rgba(0,0,0,0.4)',
  color: colorPalette[defaultTextColor(theme.mode)],
  fontFamily,
  fontSize: '1.6rem',
  '& button': {
    width: 40,
    height: 40,
    padding: 0,
    border: 'none',
    borderRadius: 2,
    background: 'none',
    color: 'inherit',
    font: 'inherit',
    cursor: 'pointer',
    ...focusVisibleRing({ theme }),
    '&:hover': { background: paletteColorForMode('grey13', 'grey6', theme.mode) },
  },
  '& .rdp-month': { position: 'relative' },
  '& .rdp-month_caption': { height: 40, lineHeight: '40px', fontWeight: 'bold', textAlign: 'center' },
  '& .rdp-button_previous, & .rdp-button_next': { position: 'absolute', top: 0 },
  '& .rdp-button_previous': { insetInlineStart: 0 },
  '& .rdp-button_next': { insetInlineEnd: 0 },
  '& .rdp-month_grid': { borderSpacing: 0 },
  '& .rdp-weekday': { height: 32, fontSize: '1.2rem' },
  '& .rdp-day': { padding: 0 },
  '& .rdp-outside': { visibility: 'hidden' },
  '& .rdp-today button': { boxShadow: `inset 0 0 0 1px ${colorPalette.grey9}` },
  '& .rdp-selected button': { background: colorPalette.red, color: colorPalette.white, fontWeight: 'bold' },
}))
