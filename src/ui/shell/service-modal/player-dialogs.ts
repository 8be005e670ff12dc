import type { NewFtpDialogProps, PlayerDialog, PlayerDialogs } from '../../../player/view-model/surroundings'
import type { ModalConfig, ModalService } from './modal-service'
import { NewFtpModal } from './new-ftp-modal'

/**
 * Opens the workout player's dialogs. While the window is only a strip at the lower edge of the screen, they appear in the middle of the
 * screen.
 */
export class RiderDialogs implements PlayerDialogs {
  #given: PlayerDialog | null = null
  #shown: ModalConfig | undefined

  constructor(private readonly modals: ModalService) {}

  get isShown() {
    return this.modals.showModal
  }

  get isDetachedShown() {
    return this.modals.detachedModalShown
  }

  get config() {
    return this.modals.config === this.#shown ? this.#given : null
  }

  openModal(dialog: PlayerDialog) {
    this.#given = dialog
    this.#shown = configOf(dialog, this.modals.closeModal)
    this.modals.openModal(this.#shown)
  }

  closeModal() {
    this.modals.closeModal()
  }
}

function configOf(dialog: PlayerDialog, close: () => void): ModalConfig {
  const { component, componentProps, basicModalProps, variant, showCloseIcon = true, isStatic = false, onDismiss = close } = dialog
  const { title, text, primaryButton, secondaryButton, tertiaryButton, postComponent } = basicModalProps ?? {}
  const { acceptNewFtp, rejectNewFtp } = (componentProps ?? {}) as Partial<NewFtpDialogProps>
  const answers =
    component === NewFtpModal ? { component: 'NewFTP', primaryAction: acceptNewFtp, secondaryAction: rejectNewFtp } : { component }
  return {
    title,
    text,
    props: componentProps,
    size: variant,
    subText: postComponent,
    primaryActionText: primaryButton?.content,
    secondaryActionText: secondaryButton?.content,
    primaryAction: primaryButton?.onClick,
    secondaryAction: secondaryButton?.onClick,
    cancelButtonText: tertiaryButton?.content,
    onClose: tertiaryButton?.onClick ?? onDismiss,
    hasClose: showCloseIcon,
    isDismissable: !isStatic,
    ...answers,
  }
}
