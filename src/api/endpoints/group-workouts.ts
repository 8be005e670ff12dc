import type { HttpClient } from '../http/client'
import { ApiEndpoint } from './sync-endpoint'

/** The group workout that the member has just joined. */
export interface JoinedGroupWorkout {
  id: string
  /** The member who created the room. */
  member: { id: number; isAdmin: boolean; username: string }
  roomId: string
  workoutId?: number
}

/** Creates and joins rooms in which members ride a workout together. */
export class GroupWorkoutsClient extends ApiEndpoint {
  constructor(http: HttpClient) {
    super(http, 'v1/groupworkouts')
  }

  /** Creates a room for a group workout. The `id` in the answer is the code that others use to join. */
  put(workoutId: number) {
    return this.http.put<{ id?: string }>(this.path, { workoutId }, { camelCase: true })
  }

  /** Joins the group workout whose code the member typed. */
  post(code: string) {
    return this.http.post<JoinedGroupWorkout>(`${this.path}/join/${encodeURIComponent(code.trim())}`, undefined, { camelCase: true })
  }
}
