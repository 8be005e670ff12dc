import type { CancellationToken } from '../http/cancellation'
import type { HttpClient, HttpResponse } from '../http/client'
import { symptomOptions } from './symptom-options'
import { ApiEndpoint } from './sync-endpoint'

/** The signed-in member's profile as JSON of the web service. */
export type MemberDocument = Record<string, unknown> & { Roles?: string[] }

/**
 * Reads and writes the member's profile at the web service. With an `authToken`, a request belongs to the member with this user name and
 * password, even if another member signs in meanwhile. When the service refuses a change, the request fails with the status 400 or 422.
 */
export class MemberApi extends ApiEndpoint {
  constructor(http: HttpClient) {
    super(http, 'v4/members')
  }

  /** Reads the profile, always without the cache: it's later written back as a whole, so an outdated one would undo newer changes. */
  get(cancelToken?: CancellationToken, authToken?: string | null): Promise<HttpResponse<MemberDocument>> {
    return this.http.get(this.path, { cancelToken, headers: credential(authToken), forceUpdate: true })
  }

  put(body: MemberDocument, cancelToken?: CancellationToken, authToken?: string | null): Promise<HttpResponse<MemberDocument>> {
    return this.http.put(this.path, body, { cancelToken, headers: credential(authToken) })
  }

  /** Returns the service's present time. */
  async getDate(cancelToken?: CancellationToken): Promise<string> {
    return (await this.http.get(`${this.path}/date`, { cancelToken })).data
  }

  /**
   * Returns the symptoms, such as "Bored", that a member can choose after a ride. The list is part of this application, not of the service.
   */
  async getSymptomOptions() {
    return { data: symptomOptions }
  }
}

const credential = (authToken?: string | null) => (authToken ? { Authorization: `Basic ${authToken}` } : undefined)
