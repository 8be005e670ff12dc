import type { HttpClient, HttpResponse } from '../http/client'
import { ApiEndpoint } from './sync-endpoint'

/** Connects to the service's message hub. */
export class SignalREndpoint extends ApiEndpoint {
  constructor(http: HttpClient) {
    super(http, 'v1/signalr')
  }

  /** Returns the address of the hub and the access token for this member. */
  async negotiate(): Promise<{ url: string; accessToken: string }> {
    return (await this.http.post(`${this.path}/negotiate`)).data
  }

  /** Sends a test message, which comes back through the hub. */
  test(message: object): Promise<HttpResponse> {
    return this.http.post(`${this.path}/test`, message)
  }
}
