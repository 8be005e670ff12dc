/*
 * Checks how ProviderSyncState turns the web service's answer into its getters, first with a good
 * answer and then with one it can't read.
 */
import { expect, test, vi } from 'vitest'
import { ExternalService, ProviderAuthentication } from '../../enums/services'
import { ProviderSyncState } from './providers'

test('connected services are those of the last answer, and none after a failure', async () => {
  const connection = (AuthenticationType: ProviderAuthentication) => ({ AuthenticationType, Type: ExternalService.Wahoo })
  const answer = { ConnectedProviders: ['Strava', 'Zwift', 'Unheard Of'], MustAcceptGarminDisclaimer: false }
  const { Identity, OAuth1 } = ProviderAuthentication
  // The constructor asks once by itself and the test asks again, so the default answer has to
  // serve more than one call.
  const getConnections = vi.fn(async () => ({ ...answer, Connections: [connection(OAuth1), connection(Identity)] }))
  const providers = new ProviderSyncState({ getConnections }, { isOnline: true }, { log: () => {} })
  await providers.fetchRideSyncState()
  const seen = () => [providers.connectedProviders, providers.hasWahooLegacyIntegration, providers.hasWahooOauthToken]
  // The unknown name is dropped. A token needs OAuth2, so the OAuth1 connection doesn't count.
  expect(seen()).toEqual([[ExternalService.Strava, ExternalService.Zwift], true, false])
  const pushed = { wasPushedToProvider: (service: ExternalService) => service === ExternalService.Zwift } as any
  expect([providers.isActivitySyncedToZwift(pushed), providers.isActivitySyncedToZwift(null)]).toEqual([true, false])

  // A string has no Connections, so reading it throws and the state becomes null instead of
  // keeping the earlier answer.
  getConnections.mockResolvedValueOnce('<html>' as any)
  await providers.fetchRideSyncState()
  expect([...seen(), providers.isActivitySyncedToZwift(pushed)]).toEqual([[], false, false, false])
})
