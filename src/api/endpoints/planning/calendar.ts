import type { DateTime } from 'luxon'
import type { CancellationToken } from '../../http/cancellation'
import type { HttpClient } from '../../http/client'
import { ApiEndpoint, SyncEndpoint } from '../sync-endpoint'
import { type CalendarChangeSet, midnight, replaceAnnotations, type WebRecord } from './calendar-changes'

/** Changes whole weeks. */
export class CalendarSchedulingEndpoint extends ApiEndpoint {
  constructor(http: HttpClient) {
    super(http, 'v1/calendarscheduling')
  }

  /** Brings everything from a day on forward. */
  pullWeeks(startDate: DateTime, days: number, cancelToken?: CancellationToken) {
    return this.#put('pull', { startDate: midnight(startDate), days }, cancelToken)
  }

  /** Puts everything from a day on off. */
  pushWeeks(startDate: DateTime, days: number, cancelToken?: CancellationToken) {
    return this.#put('push', { startDate: midnight(startDate), days }, cancelToken)
  }

  copyWeeks(oldDate: DateTime, newDate: DateTime, days: number, cancelToken?: CancellationToken) {
    return this.#put('copy', { oldDate: midnight(oldDate), newDate: midnight(newDate), days }, cancelToken)
  }

  moveWeeks(oldDate: DateTime, newDate: DateTime, days: number, cancelToken?: CancellationToken) {
    return this.#put('move', { oldDate: midnight(oldDate), newDate: midnight(newDate), days }, cancelToken)
  }

  /** Both days are included. */
  clear(startDate: DateTime, endDate: DateTime, cancelToken?: CancellationToken) {
    return this.#put(`clear?startDate=${midnight(startDate)}&endDate=${midnight(endDate)}`, {}, cancelToken)
  }

  async #put(change: string, body: object, cancelToken?: CancellationToken): Promise<CalendarChangeSet & { Activities: WebRecord[] }> {
    const { data } = await this.http.put(`${this.path}/${change}`, body, { cancelToken })
    return replaceAnnotations(this.http, data, cancelToken)
  }
}

/** Series of planned activities. */
export class CalendarRecurrencesEndpoint extends SyncEndpoint<WebRecord> {
  constructor(http: HttpClient) {
    super(http, { path: 'v2/calendarrecurrences' })
  }

  /** Takes a new series, or one in place of that with its id. */
  async post(series: object): Promise<WebRecord> {
    return (await this.http.post(this.path, series)).data
  }

  /**
   * Ends the series and begins another with what changes from one of its days on; without `originalDate`, that of its template.
   * Nothing may be left of the old one.
   */
  async putThisAndFuture(
    series: object,
    originalDate?: DateTime,
  ): Promise<{ UpdatedRecurrence?: WebRecord | null; NewRecurrence: WebRecord }> {
    const query = originalDate ? `?originalDate=${midnight(originalDate)}` : ''
    return (await this.http.put(`${this.path}/thisandfuture${query}`, series)).data
  }
}
