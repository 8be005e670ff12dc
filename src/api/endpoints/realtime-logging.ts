import type { CancellationToken } from '../http/cancellation'
import type { HttpClient } from '../http/client'
import { ApiEndpoint } from './sync-endpoint'

/** Takes lines of the log as they are written, for those who watch a fault from afar. */
export class RealtimeLoggingEndpoint extends ApiEndpoint {
  constructor(http: HttpClient) {
    super(http, 'v1/realtime-logging')
  }

  async send(level: 'debug' | 'info' | 'warn' | 'error', message: string, data: object, cancelToken?: CancellationToken): Promise<void> {
    await this.http.post(`${this.path}/${level}`, { data, message }, { cancelToken })
  }
}
