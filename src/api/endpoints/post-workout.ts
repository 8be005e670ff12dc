import type { HttpClient } from '../http/client'
import { ApiEndpoint } from './sync-endpoint'

/** Asks the web service for the workout that it reveals to the member after a ride. */
export class WorkoutRevealService extends ApiEndpoint {
  constructor(http: HttpClient) {
    super(http, 'v1/post-workout')
  }

  /**
   * Some workouts of a plan are hidden until the ride before them is done. Returns the workout that was chosen for the next hidden one,
   * with field names in camel case, or null when there is none.
   */
  async getWorkoutReveal(): Promise<Record<string, any> | null> {
    return (await this.http.get(`${this.path}/workout-reveal`, { camelCase: true })).data
  }
}
