import type { CancellationToken } from '../http/cancellation'
import type { HttpClient, HttpResponse } from '../http/client'
import { symptomOptions } from './symptom-options'
import { ApiEndpoint } from './sync-endpoint'

/** The profile of the signed-in member, as the service writes it. */
export type MemberDocument = Record<string, unknown> & { Roles?: string[] }

/**
 * With an `authToken` a request keeps to that credential, whoever signs in meanwhile. Refused changes fail with the status
 * 400 or 422.
 */
export class MemberApi extends ApiEndpoint {
  constructor(http: HttpClient) {
    super(http, 'v4/members')
  }

  /** Never what was answered a moment ago: who merges it writes the whole profile, and would undo what has changed since. */
  get(cancelToken?: CancellationToken, authToken?: string | null): Promise<HttpResponse<MemberDocument>> {
    return this.http.get(this.path, { cancelToken, headers: credential(authToken), forceUpdate: true })
  }

  put(body: MemberDocument, cancelToken?: CancellationToken, authToken?: string | null): Promise<HttpResponse<MemberDocument>> {
    return this.http.put(this.path, body, { cancelToken, headers: credential(authToken) })
  }

  /** The service's present time. */
  async getDate(cancelToken?: CancellationToken): Promise<string> {
    return (await this.http.get(`${this.path}/date`, { cancelToken })).data
  }

  /** What a member may feel after a ride. The service has no list of its own. */
  async getSymptomOptions() {
    return { data: symptomOptions }
  }
}

const credential = (authToken?: string | null) => (authToken ? { Authorization: `Basic ${authToken}` } : undefined)
