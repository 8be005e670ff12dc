import type { HttpClient } from '../http/client'
import { ApiEndpoint } from './sync-endpoint'

/** Messages of the web service for the time after a ride. */
export class WorkoutRevealService extends ApiEndpoint {
  constructor(http: HttpClient) {
    super(http, 'v1/post-workout')
  }

  /** Returns the workout that was chosen for the next hidden one of the plan, in camel case, or null when there is none. */
  async getWorkoutReveal(): Promise<Record<string, any> | null> {
    return (await this.http.get(`${this.path}/workout-reveal`, { camelCase: true })).data
  }
}
