import type { CancellationToken } from '../http/cancellation'
import type { HttpClient } from '../http/client'
import { ApiEndpoint } from './sync-endpoint'

/** Tells that the web service has changed many rows of a table at once. */
export interface MassUpdateEntry {
  id: string
  /** The web service's name of the changed table. It's the name in this application's database without its first "_". */
  type: string
  date: string
  /** True when the change concerns the rows of all members. */
  isGeneral: boolean
}

export class MassUpdatesEndpoint extends ApiEndpoint {
  constructor(http: HttpClient) {
    super(http, 'v1/massupdates')
  }

  async get(cancelToken?: CancellationToken): Promise<MassUpdateEntry[]> {
    return (await this.http.get(this.path, { camelCase: true, cancelToken })).data
  }
}
