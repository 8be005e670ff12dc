import { getContainer, given, one } from '../core/services'
import { SystemInfoProvider } from '../core/system-info'
import { DefaultLanguageService } from '../members/locale/language-services'
import { machine } from '../platform/machine'
import { renderWindow } from '../ui/shell/render-window'
import { shell } from '../ui/shell/services'
import { InstallFinishingScreen } from '../ui/shell/small-windows/install-finishing-screen'

/** Stands in for the stored settings, as the database with the member's language is still being prepared. */
const noSettings = { find: async () => null, save: async () => true }

export const services = [shell, [one(DefaultLanguageService, [given(noSettings), SystemInfoProvider])]]

export function show() {
  // Creates the language service, which chooses the system's language for the texts.
  getContainer().get(DefaultLanguageService)
  renderWindow(<InstallFinishingScreen type={machine.atStart['install-finishing-type']} />)
}
