import type { CancellationToken } from '../http/cancellation'
import type { HttpClient } from '../http/client'
import { ApiEndpoint, type Stub } from './sync-endpoint'

/** The ids of the database rows that a member needs first after signing in. `range` has the dates that these rows cover. */
export interface PrimeData {
  range: { start: string; end: string }
  annotations: Stub[]
  calendarRecurrences: Stub[]
  cyclingProgressionLevels: Stub[]
  workoutRecords: Stub[]
  activities: Stub[]
  plannedActivities: Stub[]
  workouts: Stub[]
}

export class PrimeEndpoint extends ApiEndpoint {
  constructor(http: HttpClient) {
    super(http, 'v1/prime')
  }

  async get(cancelToken?: CancellationToken): Promise<PrimeData> {
    return (await this.http.get(this.path, { camelCase: true, cancelToken })).data
  }
}
