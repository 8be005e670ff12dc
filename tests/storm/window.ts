import { observable } from 'mobx'
import { MemberApi } from '../../src/api/endpoints/members'
import { SurveyResponsesEndpoint } from '../../src/api/endpoints/surveys'
import { HttpClient } from '../../src/api/http/client'
import { fill, newContainer, one, ready, type Services, token } from '../../src/core/services'
import { stores } from '../../src/domain/window-services'
import { ISyncService, type SyncRequests } from '../../src/members/sync-requests'
import type { SyncProcess } from '../../src/sync/test-computer'
import { member } from '../../src/windows/services'

/** The services of a main window in which this member works. */
export function openWindow(process: SyncProcess, memberId: number, sync: SyncRequests): Services {
  const services = fill(newContainer(process.services), member, stores, [
    ready(observable({ memberId, isInitialized: true }), token<object>('ICredentialService')),
    one(MemberApi, [HttpClient]),
    one(SurveyResponsesEndpoint, [HttpClient]),
  ])
  services.unbind(ISyncService)
  return fill(services, [ready(sync, ISyncService)])
}
