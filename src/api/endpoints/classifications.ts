import type { HttpClient } from '../http/client'
import type { SurveyOption } from './surveys'
import { SyncEndpoint } from './sync-endpoint'

/** The web service's judgement of a ride, such as passed or failed. */
export interface WebClassification {
  id: string
  workoutRecordId: string
  type: number
  isCutShort: boolean
  modelName: string
  modelVersion: number
  updated: string
  /** The questions that the survey after a ride asks for this judgement. */
  surveyElements?: SurveyOption[] | null
}

export class ClassificationsEndpoint extends SyncEndpoint<WebClassification> {
  constructor(http: HttpClient) {
    super(http, { path: 'v2/classifications', batch: { camelCase: true } })
  }

  /**
   * Has the web service judge a ride, for example as passed or failed. Returns null when it can't. `rideEnded` tells that the member ended
   * the ride before its cooldown.
   */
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
