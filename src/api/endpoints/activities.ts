import type { HttpClient, HttpResponse } from '../http/client'
import { rideTimeout } from './rides'
import { SyncEndpoint } from './sync-endpoint'

export type WebActivity = Record<string, any> & { id: string }

/** Reads the member's completed activities from the web service: those of all sports, rides included. */
export class ActivitiesEndpoint extends SyncEndpoint<WebActivity> {
  constructor(http: HttpClient) {
    super(http, { path: 'v1/activities', batch: { camelCase: true } })
  }

  async details(id: string): Promise<WebActivity> {
    return (await this.http.get(this.#pathOf(id), { camelCase: true })).data
  }

  post(id: string, body: unknown): Promise<HttpResponse> {
    return this.http.post(this.#pathOf(id), body, { timeout: rideTimeout })
  }

  delete(id: string): Promise<void> {
    return this.deleteAt(this.#pathOf(id), { timeout: rideTimeout })
  }

  #pathOf(id: string) {
    return `${this.path}/${encodeURIComponent(id)}`
  }
}
