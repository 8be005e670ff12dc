import type { CancellationToken } from '../http/cancellation'
import type { HttpClient } from '../http/client'
import { SyncEndpoint } from './sync-endpoint'

/** A question or one of its answers. */
export interface SurveyOption {
  elementId: number
  kind: number
  text: string
  children: SurveyOption[]
}

/** What members answer after a ride. */
export class SurveyResponsesEndpoint extends SyncEndpoint {
  constructor(http: HttpClient) {
    super(http, { path: 'v2/surveyresponses', batch: { camelCase: true } })
  }

  /**
   * A window sends an answer as soon as it's given, and sync again if nobody heard that it arrived. Both send the same text, by
   * which the service knows a repetition: else an old answer would take the place of what another computer has sent meanwhile.
   */
  async put(response: { id: string }, cancelToken?: CancellationToken): Promise<{ updated: string }> {
    const sorted = Object.fromEntries(Object.entries(response).sort(([one], [other]) => (one < other ? -1 : 1)))
    return (await this.http.put(this.path, sorted, { camelCase: true, cancelToken })).data
  }

  /** What can be asked about this ride; nothing when that can't be found out. */
  async getOptions(workoutRecordId: string): Promise<SurveyOption[]> {
    return this.http.get(`${this.path}/options/${encodeURIComponent(workoutRecordId)}`, { camelCase: true }).then(
      ({ data }) => data,
      () => [],
    )
  }
}
