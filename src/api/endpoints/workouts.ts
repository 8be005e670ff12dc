import type { ComparisonStatus, RelativeComparison } from '../../enums/coaching'
import type { CancellationToken } from '../http/cancellation'
import type { HttpClient } from '../http/client'
import { SyncEndpoint } from './sync-endpoint'

/** A workout; `Data` is the text of its file. */
export type WebWorkout = Record<string, any> & { Id: number; Data?: string | null }

/** A workout beside the one that would suit the member best today. */
export interface WorkoutComparison {
  status: ComparisonStatus
  relativeComparison: RelativeComparison
  /** How much likelier the member is to succeed with the ideal one: 0.12 is 12 %. */
  improvement: number
  idealWorkoutId: number
  /** How likely each outcome of the workout is, from 0 to 1. */
  originalPrediction?: { failed?: number } | null
}

/** A zone, and the kinds of workouts that the service can choose from in it. */
export interface WorkoutZone {
  Id: number
  Name: string
  WorkoutProfileOptions: readonly {
    Id: number
    Name: string
    /** In minutes. */
    Durations: readonly number[]
  }[]
}

export class WorkoutsEndpoint extends SyncEndpoint<WebWorkout> {
  constructor(http: HttpClient) {
    super(http, { path: 'v4/workouts' })
  }

  /** Null when there's no comparison. */
  async compare(workoutId: number, now: Date, cancelToken?: CancellationToken): Promise<WorkoutComparison | null> {
    const path = `${this.path}/${workoutId}/ai/compare?d=${encodeURIComponent(now.toISOString())}`
    const { status, data } = await this.http.get(path, { camelCase: true, cancelToken })
    return status === 200 && typeof data === 'object' ? data : null
  }

  async getWorkoutProfilesByZone(cancelToken?: CancellationToken): Promise<WorkoutZone[]> {
    return (await this.http.get(`${this.path}/workout-profiles-by-zone`, { cancelToken })).data
  }
}
