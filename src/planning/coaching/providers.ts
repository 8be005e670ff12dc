/*
 * Asks the web service which outside services the member has connected and keeps the answer as one
 * observable state. Creating the object starts a first request, and callers repeat it through
 * `fetchRideSyncState`. The getters derive their answers from that state, so a new answer changes
 * them together. While the state is null they answer as if nothing were connected.
 */
import { makeObservable, observableRef, runInAction } from 'mobx'
import type { ExternalProviderEndpoint } from '../../api/endpoints/external-provider'
import type { OnlineService } from '../../api/online'
import type { TaggedLogger } from '../../core/logging/tagged-logger'
import { ExternalService, externalServiceByName, ProviderAuthentication } from '../../enums/services'
import type { PlannedActivity } from '../planned-activity'

export interface RideSyncState {
  connectedProviders: readonly ExternalService[]
  mustAcceptGarminDisclaimer: boolean
  connections: readonly { authenticationType: ProviderAuthentication; type: ExternalService }[]
}

/** Knows which services of other companies the member has connected to receive workouts or send rides. No screen uses it yet. */
export class ProviderSyncState {
  /** The connected services. Null until the web service has listed them. */
  rideSyncState: RideSyncState | null = null

  constructor(
    private readonly endpoint: Pick<ExternalProviderEndpoint, 'getConnections'>,
    private readonly online: Pick<OnlineService, 'isOnline'>,
    private readonly log: Pick<TaggedLogger, 'log'>,
  ) {
    makeObservable(this, { rideSyncState: observableRef })
    // Not awaited. Failed requests are caught inside, so they don't end as unhandled rejections.
    void this.fetchRideSyncState()
  }

  async fetchRideSyncState(): Promise<void> {
    // Offline, the last answer stays, while a failed request replaces it with null.
    if (!this.online.isOnline) return
    // `#read` is async, so this also catches what it throws for an answer with an unexpected
    // shape.
    const state = await this.#read().catch((error) => {
      this.log.log('Error fetching activity sync state', error)
      return null
    })
    runInAction(() => (this.rideSyncState = state))
  }

  get connectedProviders(): readonly ExternalService[] {
    return this.rideSyncState?.connectedProviders ?? []
  }

  isProviderConnected(service: ExternalService): boolean {
    return this.connectedProviders.includes(service)
  }

  get isConnectedToZwift(): boolean {
    return this.isProviderConnected(ExternalService.Zwift)
  }

  /** Whether the member connected this service long ago, when it didn't use OAuth tokens yet. */
  get hasWahooLegacyIntegration(): boolean {
    return this.#hasWahoo(ProviderAuthentication.Identity)
  }

  get hasWahooOauthToken(): boolean {
    return this.#hasWahoo(ProviderAuthentication.OAuth2)
  }

  isActivitySyncedToZwift(activity: PlannedActivity | null): boolean {
    // A workout that was pushed earlier counts only while Zwift is still connected.
    return this.isConnectedToZwift && !!activity?.wasPushedToProvider(ExternalService.Zwift)
  }

  #hasWahoo(kind: ProviderAuthentication): boolean {
    const { connections = [] } = this.rideSyncState ?? {}
    return connections.some(({ authenticationType, type }) => type === ExternalService.Wahoo && authenticationType === kind)
  }

  async #read(): Promise<RideSyncState> {
    // Missing ConnectedProviders count as none, but without Connections the mapping below throws
    // and the whole answer is a failure.
    const { ConnectedProviders = [], Connections, MustAcceptGarminDisclaimer } = await this.endpoint.getConnections()
    // Names that externalServiceByName doesn't know vanish, as flatMap flattens the empty array:
    // 'Strava' and 'Unheard Of' give just Strava.
    return {
      connectedProviders: ConnectedProviders.flatMap((name) => externalServiceByName(name) ?? []),
      mustAcceptGarminDisclaimer: MustAcceptGarminDisclaimer,
      connections: Connections.map(({ AuthenticationType, Type }) => ({ authenticationType: AuthenticationType, type: Type })),
    }
  }
}
