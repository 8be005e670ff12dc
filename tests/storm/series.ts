import type { WebRecord } from '../../src/api/endpoints/planning/calendar-changes'
import type { CalendarRecurrenceRow } from '../../src/db/tables/planning'
import { readRecord } from '../../src/domain/web-records/fields'
import { RecurType } from '../../src/enums/calendar'
import { occurrenceId, occurrencesOf } from '../../src/planning/occurrences'
import { calendarRecurrenceFields } from '../../src/planning/web-records'
import { pascalCase } from '../../standins/web-service/resource'
import type { History } from './history'

/** A single day of a repeating activity, as a computer shows it that has just synchronised. */
export interface SeriesDay {
  id: string
  series: string
  /** Date in days since 1970. */
  date: number
  name: string
  isDaily: boolean
  /** The last day on which the repeating activity may take place. */
  end: number
}

export type DayOnCalendar = Pick<SeriesDay, 'date' | 'name'>

/** A change that a member makes to a repeating activity, and what must then be on the member's calendar. */
export interface SeriesChange {
  /**
   * Id of the day that the member has chosen to change; undefined for a new repeating activity. The member's computer may not know of the
   * latest changes.
   */
  chosen?: string
  /** True if the change is a deletion. It may also succeed if another computer has already deleted the chosen day. */
  isDeletion?: boolean
  /**
   * Returns the days that must be on the calendar after the change. `chosen` is the changed day as the web service has it. Undefined if the
   * change has to be refused.
   */
  wanted(days: readonly SeriesDay[], chosen: SeriesDay): readonly DayOnCalendar[] | undefined
  /** Makes the change. Returns whether the window tells the member that it worked. */
  make(): Promise<boolean>
}

/**
 * Checks that changes to repeating activities do what the member wants, by comparing their days at the web service before and after each
 * change. A member makes one such change at a time, on any computer: the service stores a repeating activity as a whole, and would keep
 * only one of two simultaneous changes.
 */
export class SeriesJudge {
  readonly faults: string[] = []
  /** Days of each member's repeating activities after the last change, as text by member id. */
  readonly #left = new Map<number, string>()
  #turns: Promise<unknown> = Promise.resolve()

  constructor(
    private readonly history: History,
    /** Tells whether the web service answers every request at the moment, so that changes have to work. */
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

  /** Reports a fault if a member's repeating activities are no longer as the member's last change has left them. */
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
    // A day that was changed on its own is a separate activity, which replaces that day of the repeating one.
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
