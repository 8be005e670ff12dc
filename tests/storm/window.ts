import { observable } from 'mobx'
import { MemberApi } from '../../src/api/endpoints/members'
import { AnnotationsEndpoint } from '../../src/api/endpoints/planning/annotations'
import { CalendarRecurrencesEndpoint, CalendarSchedulingEndpoint } from '../../src/api/endpoints/planning/calendar'
import { PlannedActivitiesEndpoint, PlannedActivityGroupsEndpoint } from '../../src/api/endpoints/planning/planned-activities'
import { SurveyResponsesEndpoint } from '../../src/api/endpoints/surveys'
import { HttpClient } from '../../src/api/http/client'
import { RequestSender } from '../../src/api/request-sender'
import { fill, newContainer, one, ready, type Services, token } from '../../src/core/services'
import { stores } from '../../src/domain/window-services'
import { ISyncService, type SyncRequests } from '../../src/members/sync-requests'
import { INotices, type Notice, type Notices } from '../../src/planning/scheduling/calendar-writer'
import { IPlanDialogs } from '../../src/planning/scheduling/plan-adaptations'
import type { SyncProcess } from '../../src/sync/test-computer'
import { scheduling } from '../../src/windows/scheduling'
import { member } from '../../src/windows/services'

const endpoints: (new (http: HttpClient) => object)[] = [
  AnnotationsEndpoint,
  CalendarRecurrencesEndpoint,
  CalendarSchedulingEndpoint,
  MemberApi,
  PlannedActivitiesEndpoint,
  PlannedActivityGroupsEndpoint,
  SurveyResponsesEndpoint,
]

/** Takes the place of the bar at the top of a window that shows messages. Remembers the kind of the latest message. */
export class LatestNotice implements Notices {
  type?: Notice['type']

  show(_: string, { type }: Notice) {
    this.type = type
  }

  hide() {
    this.type = undefined
  }
}

/** Creates the services of a main window for this member, without a screen. */
export function openWindow(process: SyncProcess, memberId: number, sync: SyncRequests): Services {
  const services = fill(newContainer(process.services), member, stores, scheduling, [
    ready(observable({ memberId, isInitialized: true }), token<object>('ICredentialService')),
    ...endpoints.map((endpoint) => one(endpoint, [HttpClient])),
    one(RequestSender, []),
    ready(new LatestNotice(), INotices),
    ready({ adaptPlan: () => () => {} }, IPlanDialogs),
  ])
  services.unbind(ISyncService)
  return fill(services, [ready(sync, ISyncService)])
}
