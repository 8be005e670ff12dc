import type { CancellationToken } from '../http/cancellation'
import type { HttpClient } from '../http/client'
import { SyncEndpoint } from './sync-endpoint'

/** A question of the survey after a ride, or one of its answers. */
export interface SurveyOption {
  elementId: number
  kind: number
  text: string
  children: SurveyOption[]
}

/** Reads and writes members' answers to the survey after a ride. */
export class SurveyResponsesEndpoint extends SyncEndpoint {
  constructor(http: HttpClient) {
    super(http, { path: 'v2/surveyresponses', batch: { camelCase: true } })
  }

  /**
   * Sends the member's answer to the survey after a ride. A window sends it at once, and the sync sends it again if no confirmation
   * arrived. The keys are sorted so that both requests have the same text: that's how the service recognises the repetition. Otherwise the
   * old answer could replace a newer one of another computer.
   */
  async put(response: { id: string }, cancelToken?: CancellationToken): Promise<{ updated: string }> {
    const sorted = Object.fromEntries(Object.entries(response).sort(([one], [other]) => (one < other ? -1 : 1)))
    return (await this.http.put(this.path, sorted, { camelCase: true, cancelToken })).data
  }

  /** Returns the questions of the survey after this ride; an empty list when the request fails. */
  async getOptions(workoutRecordId: string): Promise<SurveyOption[]> {
    return this.http.get(`${this.path}/options/${encodeURIComponent(workoutRecordId)}`, { camelCase: true }).then(
      ({ data }) => data,
      () => [],
    )
  }
}
