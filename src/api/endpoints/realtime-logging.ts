import type { CancellationToken } from '../http/cancellation'
import type { HttpClient } from '../http/client'
import { ApiEndpoint } from './sync-endpoint'

/** Sends log lines at the moment they are written, so that support can watch a problem while it happens. */
export class RealtimeLoggingEndpoint extends ApiEndpoint {
  constructor(http: HttpClient) {
    super(http, 'v1/realtime-logging')
  }

  async send(level: 'debug' | 'info' | 'warn' | 'error', message: string, data: object, cancelToken?: CancellationToken): Promise<void> {
    await this.http.post(`${this.path}/${level}`, { data, message }, { cancelToken })
  }
}
