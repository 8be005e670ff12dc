import { DateTime, Duration } from 'luxon'
import { systemClock } from '../../core/clock'

export const DATE_FORMAT = 'yyyy-MM-dd'

/** Format in which the web service takes durations. */
export const DURATION_FORMAT = 'dd:hh:mm:ss.SSS'

/** Date for the column "changed" of rows that sync must skip. */
export const FAR_FUTURE_DATE = DateTime.local(2099, 1, 1)

// Days

/** Midnight in UTC, which stands for the calendar day of the date. */
export const utcDateOnly = ({ year, month, day }: DateTime): DateTime => DateTime.utc(year, month, day)

/** Midnight in `zone` of the calendar day that the instant has in UTC. */
export const dateInZoneFromUtc = (instant: DateTime, zone: string): DateTime => startOfDayIn(instant.toUTC(), zone)

export function dateOnlyToZone(date: DateTime, zone: string): DateTime {
  if (date.hour || date.minute || date.second || date.millisecond) {
    throw new Error('This function expects a date with no timezone or time-of-day information')
  }
  return startOfDayIn(date, zone)
}

export const nowInZone = (zone: string, clock = systemClock): DateTime => DateTime.fromMillis(clock.now(), { zone })

/** Compares the days that both dates show, each in its own time zone. */
export const isSameCalendarDay = (a: DateTime, b: DateTime): boolean => a.toISODate() === b.toISODate()

// Durations

/** Formats a duration with every field of the pattern. The largest unit takes the rest: 25 hours are "25:00:00". */
export const formatDuration = (duration: Duration, pattern = 'hh:mm:ss'): string => duration.toFormat(pattern)

/**
 * Reads ISO 8601 and the web service's format: "1:30:00", optionally with days before it and a fraction after it. Check
 * `isValid` of the result.
 */
export function parseDuration(text: string): Duration {
  const fields = /^(?:(\d+)[:.])?(\d+):(\d+):(\d+(?:\.\d+)?)$/.exec(text)
  if (!fields) return Duration.fromISO(text)
  const [days, hours, minutes, seconds] = fields.slice(1).map((field) => Number(field ?? 0))
  return Duration.fromObject({ days, hours, minutes, seconds })
}

// Times of day, as durations since midnight

/** Formats a time of day as "07:30:00". */
export const formatTimeOfDay = (timeOfDay: Duration): string => clockTime(timeOfDay).toFormat('HH:mm:ss')

/** Formats a time of day as "7:30 am". */
export const timeOfDayLabel = (timeOfDay: Duration): string => clockTime(timeOfDay).toFormat('h:mm a', { locale: 'en-US' }).toLowerCase()

/** The moment when a clock in the day's time zone shows this time. */
export function atTimeOfDay(day: DateTime, timeOfDay: Duration): DateTime {
  const { hour, minute, second } = clockTime(timeOfDay)
  return day.set({ hour, minute, second })
}

/** Hours, minutes and seconds with two digits each. Whole days are dropped: 25 hours are "01". */
export function durationToClockParts(duration: Duration | number | null): { hh: string; mm: string; ss: string } {
  const length = typeof duration === 'number' ? Duration.fromMillis(duration * 1000) : (duration ?? Duration.fromMillis(0))
  const [hh, mm, ss] = formatTimeOfDay(length).split(':') as [string, string, string]
  return { hh, mm, ss }
}

/** Reads "18:30" and "6:30 pm". Returns "NaN" for anything else. */
export function timeTextToMilliseconds(text: string): string {
  const [, hours, minutes, half] = /^\s*(\d{1,2}):(\d\d)\s*([ap]m)?\s*$/i.exec(text) ?? []
  const hour = Number(hours) % (half ? 12 : 24)
  const isAfternoon = half?.toLowerCase() === 'pm'
  return String(((isAfternoon ? hour + 12 : hour) * 60 + Number(minutes)) * 60_000)
}

const startOfDayIn = ({ year, month, day }: DateTime, zone: string) => DateTime.fromObject({ year, month, day }, { zone })
const clockTime = (timeOfDay: Duration) => DateTime.fromMillis(timeOfDay.toMillis(), { zone: 'utc' })
