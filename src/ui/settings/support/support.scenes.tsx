import { useState } from 'react'
import { DesktopLinkProvider } from '../../../api/links'
import { MessageBus } from '../../../core/bus/message-bus'
import { fill, newContainer, ready, type Service } from '../../../core/services'
import { SystemInfoProvider } from '../../../core/system-info'
import { translate } from '../../../members/locale/catalog'
import type { NavigationStore } from '../../kit/side-panel/navigation-store'
import { WithStore } from '../../kit/side-panel/test-side-panel'
import { AppDataBackupState, AppDataBackupStep } from '../../shell/data-backup'
import { type ModalConfig, ModalService } from '../../shell/service-modal/modal-service'
import { ServiceModal } from '../../shell/service-modal/service-modal'
import { ServicesContext } from '../../shell/use-view-model'
import { standIn } from '../devices/test-devices'
import { testSettings } from '../test-settings'
import { ClearAppDataPanel, ClearAppDataProgress } from './clear-app-data'
import { messages } from './messages'
import { SupportPage } from './page'
import { ReleaseNotesView } from './release-notes-view'

interface WithSupportProps {
  backup?: Partial<AppDataBackupState>
  dialog?: ModalConfig
  open?: (panel: NavigationStore) => void
}

function WithSupport({ backup, dialog, open }: WithSupportProps) {
  const [container] = useState(() => {
    const modals = new ModalService(new MessageBus(), 'main')
    if (dialog) modals.openModal(dialog)
    const given = testSettings()
    given.values.set('hasGarminActivityData', true)
    const services: Service[] = [
      ready(new DesktopLinkProvider({} as never, { isWindows: true }), DesktopLinkProvider),
      standIn(SystemInfoProvider, { displayableVersion: '0.1.0.0-Beta', isWindows: true }),
      standIn(AppDataBackupState, { state: AppDataBackupStep.None, failure: null, subscribe() {}, unsubscribe() {}, ...backup }),
      ready(modals, ModalService),
    ]
    return fill(newContainer(), given.services, services)
  })
  return (
    <ServicesContext value={container}>
      <WithStore open={open} />
      <ServiceModal />
    </ServicesContext>
  )
}

export const Page = () => <WithSupport open={(panel) => panel.openSidePanel(SupportPage)} />

export const German = Page

export const ReleaseNotes = () => <WithSupport dialog={{ title: translate(messages.releaseNotes), component: ReleaseNotesView }} />

export const BeforeClearing = () => (
  <WithSupport open={(panel) => panel.openSidePanel(ClearAppDataPanel, { back: { component: SupportPage } }, { size: 'large' })} />
)

const clearing = (): ModalConfig => ({ title: translate(messages.clearData), component: ClearAppDataProgress })

export const Clearing = () => <WithSupport dialog={clearing()} backup={{ state: AppDataBackupStep.Uploading, uploadProgress: 42 }} />

export const NotCleared = () => (
  <WithSupport
    dialog={clearing()}
    backup={{ failure: 'Some data could not be synced, so nothing was cleared yet. Changes may be lost.', mayLoseChanges: true }}
  />
)
