import type { HttpClient } from '../http/client'
import type { SurveyOption } from './surveys'
import { SyncEndpoint } from './sync-endpoint'

/** How a ride went. */
export interface WebClassification {
  id: string
  workoutRecordId: string
  type: number
  isCutShort: boolean
  modelName: string
  modelVersion: number
  updated: string
  /** What to ask the member after such a ride. */
  surveyElements?: SurveyOption[] | null
}

export class ClassificationsEndpoint extends SyncEndpoint<WebClassification> {
  constructor(http: HttpClient) {
    super(http, { path: 'v2/classifications', batch: { camelCase: true } })
  }

  /** Null when the service makes nothing of the ride. `rideEnded` is there only when it's true. */
  async classify(ride: {
    id: string
    ftp: number
    workoutId: number
    package: object
    rideEnded?: true
  }): Promise<WebClassification | null> {
    return (await this.http.post(this.path, ride, { camelCase: true })).data || null
  }
}
