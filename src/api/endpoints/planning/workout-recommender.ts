import type { GetOptions, HttpClient } from '../../http/client'
import { ApiEndpoint } from '../sync-endpoint'

/** Suggests workouts that the member could ride today. */
export class WorkoutRecommenderEndpoint extends ApiEndpoint {
  constructor(http: HttpClient) {
    super(http, 'v2/pedalpick')
  }

  async getSuggestedWorkouts(duration: number, numSuggestions: number): Promise<unknown> {
    return (await this.http.post(`${this.path}/suggested-workouts`, { duration, numSuggestions })).data
  }

  async addRestDay(): Promise<unknown> {
    return (await this.http.post(`${this.path}/rest-day`, {})).data
  }
}

/** Suggests alternatives to a workout. */
export class AlternateWorkoutsEndpoint extends ApiEndpoint {
  constructor(http: HttpClient) {
    super(http, 'v1/workoutrecommender')
  }

  /** Returns the ids of workouts that can replace this one and have this level of difficulty. */
  async getAlternateWorkouts(workoutId: number, progressionLevel: number, options?: GetOptions): Promise<number[]> {
    return (await this.http.get(`${this.path}/alternates/${workoutId}/${progressionLevel}/`, options)).data
  }
}
