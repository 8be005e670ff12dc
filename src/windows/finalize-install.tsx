import { getContainer, given, one } from '../core/services'
import { SystemInfoProvider } from '../core/system-info'
import { DefaultLanguageService } from '../members/locale/language-services'
import { machine } from '../platform/machine'
import { renderWindow } from '../ui/shell/render-window'
import { shell } from '../ui/shell/services'
import { InstallFinishingScreen } from '../ui/shell/small-windows/install-finishing-screen'

/** Stands in for the stored settings, such as the member's language. Their database is still being prepared. */
const noSettings = { find: async () => null, save: async () => true }

export const services = [shell, [one(DefaultLanguageService, [given(noSettings), SystemInfoProvider])]]

export function show() {
  // Creating this service makes all texts appear in the language of the operating system.
  getContainer().get(DefaultLanguageService)
  renderWindow(<InstallFinishingScreen type={machine.atStart['install-finishing-type']} />)
}
