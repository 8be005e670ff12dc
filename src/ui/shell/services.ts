import { given, one } from '../../core/services'
import { SystemInfoProvider } from '../../core/system-info'
import { GlobalSettingRepository } from '../../members/global-settings'
import { routeHistory } from '../kit/window-frame/route-history'
import { AnalyticsService } from './analytics'
import { NavigationHistory } from './navigation-history'

/** For windows with screens. */
export const shell = [
  one(NavigationHistory, [given(routeHistory)]),
  one(AnalyticsService, [GlobalSettingRepository, SystemInfoProvider, given(routeHistory)]),
]
