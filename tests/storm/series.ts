import type { WebRecord } from '../../src/api/endpoints/planning/calendar-changes'
import type { CalendarRecurrenceRow } from '../../src/db/tables/planning'
import { readRecord } from '../../src/domain/web-records/fields'
import { RecurType } from '../../src/enums/calendar'
import { occurrenceId, occurrencesOf } from '../../src/planning/occurrences'
import { calendarRecurrenceFields } from '../../src/planning/web-records'
import { pascalCase } from '../../standins/web-service/resource'
import type { History } from './history'

/** A day of a series, as a computer shows it that has just synced. */
export interface SeriesDay {
  id: string
  series: string
  /** Days since 1970. */
  date: number
  name: string
  isDaily: boolean
  /** The last day that the series may have. */
  end: number
}

export type DayOnCalendar = Pick<SeriesDay, 'date' | 'name'>

/** What a member does to a series, and what that is to make of the days of all their series. */
export interface SeriesChange {
  /** The id of the day that the member has chosen, on a computer that may be behind. A new series has none. */
  chosen?: string
  /** A day that another computer has deleted may be deleted again, and with it all later ones. */
  isDeletion?: boolean
  /** Gets the chosen day as the service has it. Nothing if the change has to be refused. */
  wanted(days: readonly SeriesDay[], chosen: SeriesDay): readonly DayOnCalendar[] | undefined
  /** Answers whether the member is told that it worked. */
  make(): Promise<boolean>
}

/**
 * Compares the days of all series at the web service, before and after each change, with what the member asked for. A member makes one such
 * change at a time, on whatever computer: the service takes series whole, and of two that arrive at once it would keep one.
 */
export class SeriesJudge {
  readonly faults: string[] = []
  /** By member, what the last change has left. */
  readonly #left = new Map<number, string>()
  #turns: Promise<unknown> = Promise.resolve()

  constructor(
    private readonly history: History,
    /** Whether every request is answered. */
    private readonly isCalm: () => boolean,
  ) {}

  judge(memberId: number, what: string, { chosen, isDeletion, wanted, make }: SeriesChange): Promise<boolean> {
    const done = this.#turns.then(async () => {
      const before = this.#daysOf(memberId)
      this.expectUnchanged(memberId)
      const wasCalm = this.isCalm()
      const isTold = await make()
      const after = textOf(this.#daysOf(memberId).shown)
      this.#left.set(memberId, after)

      const found = [...before.shown, ...(isDeletion ? before.deleted : [])].find(({ id }) => id === chosen)
      const days = found || !chosen ? wanted(before.shown, found!) : undefined
      const asBefore = textOf(before.shown)
      const asWanted = days ? textOf(days) : 'nothing else'
      const told = isTold ? 'is told that it worked' : 'is told that it failed'
      const isRight = isTold ? after === asWanted : [asBefore, asWanted].includes(after) && !(days && wasCalm && this.isCalm())
      if (!isRight) this.faults.push(`${what}, and ${told}:\n  before: ${asBefore}\n  wanted: ${asWanted}\n  after:  ${after}`)
      return isTold
    })
    this.#turns = done.catch(() => {})
    return done
  }

  /** Nothing but members changes their series. */
  expectUnchanged(memberId: number) {
    const now = textOf(this.#daysOf(memberId).shown)
    const left = this.#left.get(memberId) ?? ''
    if (now !== left) this.faults.push(`The series of member ${memberId} have changed by themselves:\n  before: ${left}\n  after:  ${now}`)
  }

  #daysOf(memberId: number) {
    const alone = new Set(this.history.rows('plannedActivity', memberId).map(({ id }) => id))
    const all = this.history.rows('calendarRecurrence', memberId).flatMap((record) => {
      const series = readRecord<CalendarRecurrenceRow>(calendarRecurrenceFields, pascalCase(record) as WebRecord) as CalendarRecurrenceRow
      const { id, startDate, endDate, excludedIndices, dataTemplate, recurType } = series
      const first = startDate.toJSDate()
      const days = occurrencesOf({ ...series, excludedIndices: [] }, first, startDate.plus({ years: 1 }).toJSDate(), first)
      return days.map(({ index, date }) => ({
        id: occurrenceId(id, index),
        series: id,
        date: +date / DAY,
        name: dataTemplate.Name!,
        isDaily: (recurType & RecurType.Daily) !== 0,
        end: endDate ? +endDate / DAY : Number.POSITIVE_INFINITY,
        isShown: !excludedIndices.includes(index),
      }))
    })
    // One that stands on its own takes the place of that in the series.
    const days = all.filter(({ id }) => !alone.has(id))
    return { shown: days.filter(({ isShown }) => isShown), deleted: days.filter(({ isShown }) => !isShown) }
  }
}

const DAY = 86_400_000

const textOf = (days: readonly DayOnCalendar[]) =>
  days
    .map(({ date, name }) => `${new Date(date * DAY).toISOString().slice(5, 10)} ${name}`)
    .sort()
    .join(', ')
