import type { CancellationToken } from '../http/cancellation'
import type { HttpClient } from '../http/client'
import { SyncEndpoint } from './sync-endpoint'

/** Tells whether the member has marked a workout as a favourite. `id` is the workout's id. */
export interface WebFavorite {
  id: number
  value: boolean
  updated: string
}

export class WorkoutFavoritesEndpoint extends SyncEndpoint<WebFavorite> {
  constructor(http: HttpClient) {
    super(http, { path: 'v2/workoutfavorites', batch: { camelCase: true } })
  }

  async put(workoutId: number, value: boolean, cancelToken?: CancellationToken): Promise<WebFavorite> {
    return (await this.http.put(`${this.path}/${workoutId}`, { value }, { camelCase: true, cancelToken })).data
  }
}
