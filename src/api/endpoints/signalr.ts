import type { HttpClient, HttpResponse } from '../http/client'
import { ApiEndpoint } from './sync-endpoint'

/** Opens the way to the service's messages. */
export class SignalREndpoint extends ApiEndpoint {
  constructor(http: HttpClient) {
    super(http, 'v1/signalr')
  }

  /** Where the hub is, and what lets this member in. */
  async negotiate(): Promise<{ url: string; accessToken: string }> {
    return (await this.http.post(`${this.path}/negotiate`)).data
  }

  /** Comes back over the hub. */
  test(message: object): Promise<HttpResponse> {
    return this.http.post(`${this.path}/test`, message)
  }
}
