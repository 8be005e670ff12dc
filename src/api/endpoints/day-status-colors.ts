import type { DateTime } from 'luxon'
import type { DayColor } from '../../enums/coaching'
import type { HttpClient } from '../http/client'
import { midnight } from './planning/calendar-changes'
import { ApiEndpoint } from './sync-endpoint'

export interface DayStatus {
  /** A date and time as text, of which only the date counts. It's taken as written, without a conversion between time zones. */
  date: string
  color: DayColor
}

/** Reads the colours of the calendar's days, which show how much training the member can take on each day. */
export class DayStatusColorsEndpoint extends ApiEndpoint {
  constructor(http: HttpClient) {
    super(http, 'v1/daystatuscolors')
  }

  async get(start: DateTime, end: DateTime): Promise<DayStatus[]> {
    const path = `${this.path}?startDate=${midnight(start)}&endDate=${midnight(end)}`
    const days = (await this.http.get(path, { camelCase: true, uncached: true })).data
    if (!Array.isArray(days)) throw new Error(`GET ${this.path} was answered with something else than a list`)
    return days
  }

  async getMemberConfig(): Promise<{ setting: unknown }> {
    return (await this.http.get(`${this.path}/member-config`, { camelCase: true })).data
  }

  async setMemberConfig(setting: unknown): Promise<{ setting: unknown }> {
    return (await this.http.post(`${this.path}/member-config`, { setting }, { camelCase: true })).data
  }
}
