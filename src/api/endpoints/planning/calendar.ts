import type { DateTime } from 'luxon'
import type { CancellationToken } from '../../http/cancellation'
import type { HttpClient } from '../../http/client'
import { ApiEndpoint, SyncEndpoint } from '../sync-endpoint'
import { type CalendarChangeSet, midnight, replaceAnnotations, type WebRecord } from './calendar-changes'

/** Moves, copies and clears whole weeks of the member's calendar. No screen uses it yet. */
export class CalendarSchedulingEndpoint extends ApiEndpoint {
  constructor(http: HttpClient) {
    super(http, 'v1/calendarscheduling')
  }

  /** Moves all planned activities from `startDate` on to dates that are `days` earlier. */
  pullWeeks(startDate: DateTime, days: number, cancelToken?: CancellationToken) {
    return this.#put('pull', { startDate: midnight(startDate), days }, cancelToken)
  }

  /** Moves all planned activities from `startDate` on to dates that are `days` later. */
  pushWeeks(startDate: DateTime, days: number, cancelToken?: CancellationToken) {
    return this.#put('push', { startDate: midnight(startDate), days }, cancelToken)
  }

  copyWeeks(oldDate: DateTime, newDate: DateTime, days: number, cancelToken?: CancellationToken) {
    return this.#put('copy', { oldDate: midnight(oldDate), newDate: midnight(newDate), days }, cancelToken)
  }

  moveWeeks(oldDate: DateTime, newDate: DateTime, days: number, cancelToken?: CancellationToken) {
    return this.#put('move', { oldDate: midnight(oldDate), newDate: midnight(newDate), days }, cancelToken)
  }

  /** Clears the calendar's days from `startDate` to `endDate`, both included. */
  clear(startDate: DateTime, endDate: DateTime, cancelToken?: CancellationToken) {
    return this.#put(`clear?startDate=${midnight(startDate)}&endDate=${midnight(endDate)}`, {}, cancelToken)
  }

  async #put(change: string, body: object, cancelToken?: CancellationToken): Promise<CalendarChangeSet & { Activities: WebRecord[] }> {
    const { data } = await this.http.put(`${this.path}/${change}`, body, { cancelToken })
    return replaceAnnotations(this.http, data, cancelToken)
  }
}

/** Series of planned activities that repeat. */
export class CalendarRecurrencesEndpoint extends SyncEndpoint<WebRecord> {
  constructor(http: HttpClient) {
    super(http, { path: 'v2/calendarrecurrences' })
  }

  /** Creates a series of repeated planned activities, or replaces the one with the same id. */
  async post(series: object): Promise<WebRecord> {
    return (await this.http.post(this.path, series)).data
  }

  /**
   * Changes a series of repeated planned activities from the day `originalDate` on: the old series ends before it, and a new one begins.
   * Without `originalDate`, that's the date of the activity that `series` repeats. If it's the first day, the old series is removed.
   */
  async putThisAndFuture(
    series: object,
    originalDate?: DateTime,
  ): Promise<{ UpdatedRecurrence?: WebRecord | null; NewRecurrence: WebRecord }> {
    const query = originalDate ? `?originalDate=${midnight(originalDate)}` : ''
    return (await this.http.put(`${this.path}/thisandfuture${query}`, series)).data
  }
}
