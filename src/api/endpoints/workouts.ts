import type { HttpClient } from '../http/client'
import { SyncEndpoint } from './sync-endpoint'

/** A workout; `Data` is the text of its file. */
export type WebWorkout = Record<string, any> & { Id: number; Data?: string | null }

export class WorkoutsEndpoint extends SyncEndpoint<WebWorkout> {
  constructor(http: HttpClient) {
    super(http, { path: 'v4/workouts' })
  }
}
