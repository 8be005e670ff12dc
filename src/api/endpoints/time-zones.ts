import type { CancellationToken } from '../http/cancellation'
import type { HttpClient } from '../http/client'
import { ApiEndpoint } from './sync-endpoint'

export interface TimeZone {
  TzdbIdentifier: string
  WindowsId: string
  DisplayName: string
  BaseUtcOffset: string
}

/** The time zones that a member can choose. */
export class TimeZonesEndpoint extends ApiEndpoint {
  constructor(http: HttpClient) {
    super(http, 'v1/timezones')
  }

  async get(cancelToken?: CancellationToken): Promise<TimeZone[]> {
    return (await this.http.get(this.path, { cancelToken })).data
  }
}
