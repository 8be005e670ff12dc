import { DesktopLinkProvider } from '../../api/links'
import { getContainer } from '../../core/services'
import { translate } from '../../members/locale/catalog'
import { WarningIcon } from '../kit/icons/icons'
import { openExternalUrl } from '../kit/links'
import { modalStore } from '../kit/modal/modal-store'
import { redDay } from './messages'

/** Warns a member who is about to ride on a red day. */
export const openRedDayAlert = (loadWorkout: () => void) =>
  modalStore.openModal({
    basicModalProps: {
      preComponent: <WarningIcon size={36} color="red" />,
      title: translate(redDay.title),
      text: translate(redDay.text),
      primaryButton: { content: translate(redDay.gotIt), onClick: modalStore.closeModal },
      secondaryButton: {
        content: translate(redDay.loadAnyway),
        onClick() {
          modalStore.closeModal()
          loadWorkout()
        },
      },
      tertiaryButton: {
        content: translate(redDay.learnMore),
        onClick: () => void openExternalUrl(getContainer().get(DesktopLinkProvider).redDayAlertLearnMore()),
      },
    },
  })
