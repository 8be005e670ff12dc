import { getContainer } from '../core/services'
import { FoundDevices } from '../devices/found-devices'
import { devices } from '../devices/window-services'
import { stores } from '../domain/window-services'
import { LanguageService, TranslationService } from '../members/locale/language-services'
import { SyncServiceProxy } from '../sync/service/sync-service-proxy'
import { HomePage } from '../ui/shell/home/home-page'
import { renderWindow } from '../ui/shell/render-window'
import { shell } from '../ui/shell/services'
import { connect, member, memberIsKnown } from './services'

export const services = [member, shell, stores, devices]

export async function start() {
  await connect()
  await memberIsKnown()
  // From now on, screens, rows and log are in the member's language.
  for (const service of [TranslationService, LanguageService]) getContainer().get<object>(service)
  void getContainer().get(FoundDevices).start()
  void getContainer().get(SyncServiceProxy).syncFull()
}

export function show() {
  renderWindow(<HomePage />)
}
