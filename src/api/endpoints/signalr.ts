import type { HttpClient, HttpResponse } from '../http/client'
import { ApiEndpoint } from './sync-endpoint'

/** Connects to the service's message hub. */
export class SignalREndpoint extends ApiEndpoint {
  constructor(http: HttpClient) {
    super(http, 'v1/signalr')
  }

  /** Returns the address of the server that pushes messages to the application, and the access token for this member. */
  async negotiate(): Promise<{ url: string; accessToken: string }> {
    return (await this.http.post(`${this.path}/negotiate`)).data
  }

  /** Has the web service push a test message to this member's applications. */
  test(message: object): Promise<HttpResponse> {
    return this.http.post(`${this.path}/test`, message)
  }
}
