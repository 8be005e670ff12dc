import type { CancellationToken } from '../http/cancellation'
import type { HttpClient, HttpResponse } from '../http/client'
import { ApiEndpoint } from './sync-endpoint'

export interface WebTeam {
  id: number
  name: string
  description: string
  isPrivate: boolean
  workouts?: { id: number }[] | null
}

export class TeamsEndpoint extends ApiEndpoint {
  constructor(http: HttpClient) {
    super(http, 'v1/teams')
  }

  get(cancelToken?: CancellationToken): Promise<HttpResponse<WebTeam[]>> {
    return this.http.get(this.path, { camelCase: true, cancelToken })
  }
}
