/*
 * Lists registrations for the service container, which connect notices and dialogs of the
 * interface to code that knows them by token. Objects that exist already are entered as they are,
 * while classes are listed with the tokens of what they need. Several dependencies are cut down to
 * a single function, so that `ResumePrompt`, for example, gets a way to look up a ride instead of
 * the whole database. The link for plan support is fetched from the container inside a function,
 * because the container needn't be set up when this module loads.
 */
import { DesktopLinkProvider } from '../../api/links'
import { OnlineService } from '../../api/online'
import { OfflineAwareSender, RequestSender } from '../../api/request-sender'
import { MessageBus } from '../../core/bus/message-bus'
import { logger } from '../../core/logging/tagged-logger'
import { derived, getContainer, given, one, ready } from '../../core/services'
import { type ChangeListener, EntityChangeManager } from '../../db/changes'
import { workoutRecord } from '../../db/tables/rides'
import { MemberService } from '../../members/member-service'
import { MemberSettingService } from '../../members/member-settings'
import { AppDbContext } from '../../planning/context'
import { INotices } from '../../planning/scheduling/calendar-writer'
import { IPlanDialogs } from '../../planning/scheduling/plan-adaptations'
import { modalStore } from '../kit/modal/modal-store'
import { routeHistory } from '../kit/window-frame/route-history'
import { planDialogsIn } from '../planning/adapt-plan-modal'
import { bannerNotificationService } from './banner'
import { openOfflineDialog } from './online/when-online'
import { ResumePrompt } from './resume-prompt'
import { ModalService } from './service-modal/modal-service'
import { RiderDialogs } from './service-modal/player-dialogs'

/** Registers the services through which code outside of screens shows notices and dialogs in the main window. */
export const speech = [
  ready(bannerNotificationService, INotices),
  one(RiderDialogs, [ModalService]),
  ready(
    planDialogsIn(modalStore, () => getContainer().get(DesktopLinkProvider).addEventToPlanSupportUrl()),
    IPlanDialogs,
  ),
  one(OfflineAwareSender, [OnlineService, MessageBus, derived(OnlineService, (online) => () => openOfflineDialog(online))], RequestSender),
  one(ResumePrompt, [
    MemberSettingService,
    MemberService,
    derived(AppDbContext, (db) => (id: string) => {
      // Asks for the workout along with the ride, so that the prompt needn't look it up
      // separately.
      const rides = db.workoutRecords.include('workout').where((ride) => ride.id.is(id))
      return rides.firstOrDefaultAsync()
    }),
    derived(
      EntityChangeManager,
      (changes) => (listener: ChangeListener) => changes.addEntitiesDeletedListener(workoutRecord.tableName, listener),
    ),
    given(routeHistory),
    given(modalStore),
    derived(ModalService, (modals) => () => modals.showModal || modals.detachedModalShown),
    logger('RootViews'),
  ]),
]
