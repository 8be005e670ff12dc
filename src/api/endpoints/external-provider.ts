import { DateTime } from 'luxon'
import type { ExternalService, ProviderAuthentication } from '../../enums/services'
import type { CancellationToken } from '../http/cancellation'
import type { HttpClient } from '../http/client'
import { ApiEndpoint } from './sync-endpoint'

export interface RideSyncAnswer {
  ConnectedProviders?: string[]
  MustAcceptGarminDisclaimer: boolean
  Connections: { AuthenticationType: ProviderAuthentication; Type: ExternalService }[]
}

/** Other companies' services that the member has connected. They get the member's workouts, for example to show them on a bike computer. */
export class ExternalProviderEndpoint extends ApiEndpoint {
  constructor(http: HttpClient) {
    super(http, 'v1/externalprovider')
  }

  async pushToProvider(workoutId: number, type: ExternalService, date?: DateTime, cancelToken?: CancellationToken): Promise<void> {
    await this.http.put(`${this.path}/${workoutId}`, { type, date: date ?? DateTime.utc() }, { cancelToken })
  }

  /** Returns the other companies' services with which the member exchanges rides and workouts. */
  async getConnections(): Promise<RideSyncAnswer> {
    return (await this.http.get('api/ride-sync')).data
  }
}
