import { DateTime } from 'luxon'
import type { CancellationToken } from '../http/cancellation'
import type { HttpClient } from '../http/client'
import { ApiEndpoint } from './sync-endpoint'

export class PersonalRecordEndpoint extends ApiEndpoint {
  constructor(http: HttpClient) {
    super(http, 'v1/personalrecord')
  }

  /** Returns the time when the member's FTP last changed. */
  async getFtpChange(cancelToken?: CancellationToken): Promise<DateTime> {
    const { data } = await this.http.get(`${this.path}/ftp-change`, { cancelToken })
    return DateTime.fromISO(data.ChangeDate, { zone: 'utc' })
  }
}
