import type { HttpClient } from '../http/client'
import { ApiEndpoint } from './sync-endpoint'

/** What the web service has to show after a ride. */
export class WorkoutRevealService extends ApiEndpoint {
  constructor(http: HttpClient) {
    super(http, 'v1/post-workout')
  }

  /** The workout that was chosen for the member in place of the next hidden one, in camel case. Null when there's none. */
  async getWorkoutReveal(): Promise<Record<string, any> | null> {
    return (await this.http.get(`${this.path}/workout-reveal`, { camelCase: true })).data
  }
}
