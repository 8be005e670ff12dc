import { Container } from 'inversify'
import { MessageBus } from '../../core/bus/message-bus'
import { derived, given, one } from '../../core/services'
import { SystemInfoProvider } from '../../core/system-info'
import { GlobalSettingRepository } from '../../members/global-settings'
import { machine } from '../../platform/machine'
import { routeHistory } from '../kit/window-frame/route-history'
import { AnalyticsService } from './analytics'
import { NavigationHistory } from './navigation-history'
import { ModalService } from './service-modal/modal-service'

/** Services for windows with screens. */
export const shell = [
  one(NavigationHistory, [given(routeHistory)]),
  one(ModalService, [MessageBus, derived(Container, () => machine.role)]),
  one(AnalyticsService, [GlobalSettingRepository, SystemInfoProvider, given(routeHistory)]),
]
