import { DateTime, Duration } from 'luxon'
import { systemClock } from '../../core/clock'

export const DATE_FORMAT = 'yyyy-MM-dd'

/** How the web service takes durations. */
export const DURATION_FORMAT = 'dd:hh:mm:ss.SSS'

/** A row that was "changed" then takes no part in sync. */
export const FAR_FUTURE_DATE = DateTime.local(2099, 1, 1)

// Days

/** A calendar day is kept as its midnight in UTC. */
export const utcDateOnly = ({ year, month, day }: DateTime): DateTime => DateTime.utc(year, month, day)

/** The same day's midnight in the zone. */
export const dateInZoneFromUtc = (instant: DateTime, zone: string): DateTime => startOfDayIn(instant.toUTC(), zone)

export function dateOnlyToZone(date: DateTime, zone: string): DateTime {
  if (date.hour || date.minute || date.second || date.millisecond) {
    throw new Error('This function expects a date with no timezone or time-of-day information')
  }
  return startOfDayIn(date, zone)
}

export const nowInZone = (zone: string, clock = systemClock): DateTime => DateTime.fromMillis(clock.now(), { zone })

/** Each date counts as it shows itself, in its own zone. */
export const isSameCalendarDay = (a: DateTime, b: DateTime): boolean => a.toISODate() === b.toISODate()

// Durations

/** With every field of the pattern. Its largest unit takes all that is left: 25 hours are "25:00:00". */
export const formatDuration = (duration: Duration, pattern = 'hh:mm:ss'): string => duration.toFormat(pattern)

/** Reads what the web service sends: "1:30:00", with days before that and a fraction after it, or ISO 8601. Check `isValid`. */
export function parseDuration(text: string): Duration {
  const fields = /^(?:(\d+)[:.])?(\d+):(\d+):(\d+(?:\.\d+)?)$/.exec(text)
  if (!fields) return Duration.fromISO(text)
  const [days, hours, minutes, seconds] = fields.slice(1).map((field) => Number(field ?? 0))
  return Duration.fromObject({ days, hours, minutes, seconds })
}

// Times of day, as durations since midnight

/** "07:30:00" */
export const formatTimeOfDay = (timeOfDay: Duration): string => clockTime(timeOfDay).toFormat('HH:mm:ss')

/** "7:30 am" */
export const timeOfDayLabel = (timeOfDay: Duration): string => clockTime(timeOfDay).toFormat('h:mm a', { locale: 'en-US' }).toLowerCase()

/** When a clock shows that time on the day, in the day's zone. */
export function atTimeOfDay(day: DateTime, timeOfDay: Duration): DateTime {
  const { hour, minute, second } = clockTime(timeOfDay)
  return day.set({ hour, minute, second })
}

/** The two digits of each field. A day or more starts again at 0. */
export function durationToClockParts(duration: Duration | number | null): { hh: string; mm: string; ss: string } {
  const length = typeof duration === 'number' ? Duration.fromMillis(duration * 1000) : (duration ?? Duration.fromMillis(0))
  const [hh, mm, ss] = formatTimeOfDay(length).split(':') as [string, string, string]
  return { hh, mm, ss }
}

/** Reads "18:30" as well as "6:30 pm". "NaN" for what is no time. */
export function timeTextToMilliseconds(text: string): string {
  const [, hours, minutes, half] = /^\s*(\d{1,2}):(\d\d)\s*([ap]m)?\s*$/i.exec(text) ?? []
  const hour = Number(hours) % (half ? 12 : 24)
  const isAfternoon = half?.toLowerCase() === 'pm'
  return String(((isAfternoon ? hour + 12 : hour) * 60 + Number(minutes)) * 60_000)
}

const startOfDayIn = ({ year, month, day }: DateTime, zone: string) => DateTime.fromObject({ year, month, day }, { zone })
const clockTime = (timeOfDay: Duration) => DateTime.fromMillis(timeOfDay.toMillis(), { zone: 'utc' })
