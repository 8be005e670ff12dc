import type { HttpClient } from '../http/client'
import { ApiEndpoint } from './sync-endpoint'

/** What a member gets who is let into a room. */
export interface JoinedGroupWorkout {
  id: string
  /** Who has opened the room. */
  member: { id: number; isAdmin: boolean; username: string }
  roomId: string
  workoutId?: number
}

/** Rooms in which members ride a workout together. */
export class GroupWorkoutsClient extends ApiEndpoint {
  constructor(http: HttpClient) {
    super(http, 'v1/groupworkouts')
  }

  /** Opens a room. Its `id` is the code that lets others in. */
  put(workoutId: number) {
    return this.http.put<{ id?: string }>(this.path, { workoutId }, { camelCase: true })
  }

  /** With the code as a member typed it. */
  post(code: string) {
    return this.http.post<JoinedGroupWorkout>(`${this.path}/join/${encodeURIComponent(code.trim())}`, undefined, { camelCase: true })
  }
}
