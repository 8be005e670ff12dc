import { reaction } from 'mobx'
import { HttpClient } from '../../api/http/client'
import { OnlineService } from '../../api/online'
import { WebOnlineService } from '../../api/web-online'
import { HealthLaunchedSurfacesStore } from '../../api/web-session'
import { MessageBus } from '../../core/bus/message-bus'
import { describeError } from '../../core/logging/errors'
import { TaggedLoggerFactory } from '../../core/logging/tagged-logger'
import type { Services } from '../../core/services'
import { SystemInfoProvider } from '../../core/system-info'
import { trackedAction } from '../../core/tracked-action'
import { WorkoutRecordStore } from '../../domain/rides/workout-record-store'
import { EmbeddedRolesStore } from '../../members/embedded-roles'
import { MemberSettingService } from '../../members/member-settings'
import { DeviceSettingKey, MemberSettingKey } from '../../members/setting-keys'
import { SyncServiceProxy } from '../../sync/service/sync-service-proxy'
import { routeHistory } from '../kit/window-frame/route-history'
import { welcomePath } from './addresses'
import { RidesmithService, RidesmithStore } from './designer'
import { AppLinkLoader } from './hosted-page/app-link-loader'
import { noteInternalActivity } from './internal-activity'
import { LoadingStore } from './loading-store'
import { AppUpdateService } from './updates'

/** Starts what the main window does in the background, before its first screen opens. Nothing waits for it. */
export function startMainWindow(services: Services) {
  services.get(AppLinkLoader).init()
  if (routeHistory.location.pathname === '/') routeHistory.replace(welcomePath)
  joinOnlineServices(services)
  services.get(HealthLaunchedSurfacesStore).init()
  void services.get(LoadingStore).load()
  void services.get(AppUpdateService).initAsync()
  void services.get(EmbeddedRolesStore).load()
  void services.get(RidesmithService).init()
  services.get(RidesmithStore).init()
  void resetAdaptCheck(services)
  introduceOnce(services.get(MemberSettingService))
  noteInternalActivity(
    services.get(MemberSettingService),
    services.get(WorkoutRecordStore),
    services.get(SyncServiceProxy),
    services.get(TaggedLoggerFactory).makeTaggedLogger('InternalActivity'),
  )
  void tellBluetooth(services)
}

/**
 * The web service and the pages of the web application often fail together. If one can't be reached, the connection to the other is
 * checked, too.
 */
function joinOnlineServices(services: Services) {
  const online = services.get(OnlineService)
  const web = services.get(WebOnlineService)
  // Checks at the start whether the pages of the web application can be reached. Otherwise an offline start would wait for a page that
  // can't load.
  web.init()
  services.get(HttpClient).addRequestSniffer(() => {
    if (!online.isOnline && web.isOnline) void web.refresh()
  })
  reaction(
    () => !web.isOnline && online.isOnline,
    (isInDoubt) => isInDoubt && void online.confirmServerIsAvailable('web-ping'),
    { fireImmediately: true },
  )
}

/** New members get a general introduction. It replaces the one about training plans that adapt, so that one is switched off. */
function introduceOnce(settings: MemberSettingService) {
  const { ShowOnboardingNotification, CareerShowPlanAdaptationIntro } = MemberSettingKey
  reaction(
    () => settings.value(ShowOnboardingNotification) && settings.value(CareerShowPlanAdaptationIntro),
    (isTwice) => isTwice && settings.addOrUpdate(CareerShowPlanAdaptationIntro, false).catch(() => {}),
    { fireImmediately: true },
  )
}

/** Makes each start of the application check whether the member's training plan still fits. */
async function resetAdaptCheck(services: Services) {
  const settings = services.get(MemberSettingService)
  try {
    await settings.load()
    await settings.addOrUpdate(DeviceSettingKey.HasCalledInitialAdaptCheck, false)
  } catch (error) {
    const log = services.get(TaggedLoggerFactory).makeTaggedLogger('adaptCheck')
    log.logWithIndexing('Failed to reset the initial adapt check', describeError(error))
  }
}

async function tellBluetooth(services: Services) {
  const system = services.get(SystemInfoProvider)
  if (!system.isWindows) return
  const value = { IsCompatible: system.isWindows10BleCompatible, IsAvailable: await system.isWindows10BleActive() }
  await services.get(MessageBus).publish(trackedAction('Windows10SupportsBle', value))
}
