import { Container } from 'inversify'
import { DesktopLinkProvider } from '../../api/links'
import { OnlineService } from '../../api/online'
import { OfflineAwareSender, RequestSender } from '../../api/request-sender'
import { MessageBus } from '../../core/bus/message-bus'
import { derived, getContainer, given, one, ready } from '../../core/services'
import { SystemInfoProvider } from '../../core/system-info'
import { GlobalSettingRepository } from '../../members/global-settings'
import { INotices } from '../../planning/scheduling/calendar-writer'
import { IPlanDialogs } from '../../planning/scheduling/plan-adaptations'
import { machine } from '../../platform/machine'
import { modalStore } from '../kit/modal/modal-store'
import { routeHistory } from '../kit/window-frame/route-history'
import { planDialogsIn } from '../planning/adapt-plan-modal'
import { AnalyticsService } from './analytics'
import { bannerNotificationService } from './banner'
import { NavigationHistory } from './navigation-history'
import { openOfflineDialog } from './online/when-online'
import { ModalService } from './service-modal/modal-service'
import { RiderDialogs } from './service-modal/player-dialogs'

/** For windows with screens. */
export const shell = [
  one(NavigationHistory, [given(routeHistory)]),
  one(ModalService, [MessageBus, derived(Container, () => machine.role)]),
  one(AnalyticsService, [GlobalSettingRepository, SystemInfoProvider, given(routeHistory)]),
]

/** How the main window's services speak to the member. */
export const speech = [
  ready(bannerNotificationService, INotices),
  one(RiderDialogs, [ModalService]),
  ready(
    planDialogsIn(modalStore, () => getContainer().get(DesktopLinkProvider).addEventToPlanSupportUrl()),
    IPlanDialogs,
  ),
  one(OfflineAwareSender, [OnlineService, MessageBus, derived(OnlineService, (online) => () => openOfflineDialog(online))], RequestSender),
]
