import { actionBound, makeObservable, observable, observableRef, runInAction } from 'mobx'
import type { ComponentType } from 'react'
import type { MessageBus } from '../../../core/bus/message-bus'
import { type Message, MessageType } from '../../../core/bus/message-type'
import { WindowDisplayMode } from '../../../enums/windows'
import { displayLanguage, i18n } from '../../../members/locale/catalog'
import type { ButtonProps } from '../../kit/buttons'

/** What a dialog shows. Its callbacks close it themselves. */
export interface ModalConfig {
  title?: string
  text?: string
  /** Only a name, as in `serviceModalComponents`, reaches the window for dialogs. */
  component?: ComponentType<any> | string
  props?: object
  primaryActionText?: string
  primaryAction?: () => void
  primaryButtonProps?: ButtonProps
  secondaryActionText?: string
  secondaryAction?: () => void
  secondaryButtonProps?: ButtonProps
  /** A small link below the buttons. */
  cancelButtonText?: string
  /** For that link and for the close button. */
  onClose?: () => void
  hasClose?: boolean
  /** Escape, or a press beside the dialog, closes it as those do. */
  isDismissable?: boolean
  /** Small print at the end. */
  subText?: string
  isLoading?: boolean
  size?: 'medium' | 'large' | 'fullscreen' | 'fullscreen-opaque'
  className?: string
}

/** The dialog as it travels. Its callbacks stay behind. */
interface DetachedConfig extends ModalConfig {
  /** In which its texts are, and those of its component are to be. */
  locale: string
}

const source = 'ModalService'

/**
 * Opens a window's dialogs. While the main window is only a strip, its dialogs are drawn in a window of their own, over the screen.
 * What is pressed there comes back to the callbacks here, so whoever opens a dialog needn't know where it stands.
 */
export class ModalService {
  /** This window draws the dialog. */
  showModal = false
  /** In the main window: the other one draws it. There: it belongs to the main window. */
  detachedModalShown = false
  config: ModalConfig = {}
  /** Of the main window. */
  mode = WindowDisplayMode.Normal

  constructor(
    private readonly messageBus: MessageBus,
    /** This window's. */
    private readonly role: string,
  ) {
    makeObservable(this, {
      showModal: observable,
      detachedModalShown: observable,
      config: observableRef,
      mode: observable,
      openModal: actionBound,
      closeModal: actionBound,
      updateModalConfig: actionBound,
      setPlayerMode: actionBound,
    })
    messageBus.subscribe(MessageType.MinimalModeToggle, ({ mode }) => this.setPlayerMode(mode))
    if (role === 'detachedModal') {
      messageBus.subscribe(MessageType.ShowDetachedModal, ({ config }) => this.#openForMainWindow(config as DetachedConfig))
      messageBus.subscribe(MessageType.HideDetachedModal, this.closeModal)
      // The page before this one may have died with a dialog, and somebody waits for its answer.
      this.#publish({ type: MessageType.AskDetachedModal })
    }
    if (role === 'main') {
      messageBus.subscribe(MessageType.AskDetachedModal, () => this.detachedModalShown && this.#showElsewhere())
      messageBus.subscribe(MessageType.InvokeDetachedModalPrimaryAction, this.primaryAction)
      messageBus.subscribe(MessageType.InvokeDetachedModalSecondaryAction, this.secondaryAction)
      messageBus.subscribe(MessageType.InvokeDetachedModalOnCloseAction, this.onCloseAction)
    }
  }

  openModal(config: ModalConfig = {}) {
    const isDetached = this.role !== 'detachedModal' && this.mode === WindowDisplayMode.Minimal
    this.config = config
    this.showModal = !isDetached
    this.detachedModalShown = isDetached || this.role === 'detachedModal'
    if (isDetached) this.#showElsewhere()
  }

  closeModal() {
    const isElsewhere = this.detachedModalShown && this.role !== 'detachedModal'
    this.detachedModalShown = false
    this.showModal = false
    this.config = {}
    if (isElsewhere) this.#publish({ type: MessageType.HideDetachedModal, source })
  }

  /** Changes the dialog that this window draws, but no copy in the other one. */
  updateModalConfig(config: ModalConfig = {}) {
    this.config = config
  }

  setPlayerMode(mode: WindowDisplayMode) {
    this.mode = mode
  }

  readonly primaryAction = () => this.#press(MessageType.InvokeDetachedModalPrimaryAction, this.config.primaryAction)
  readonly secondaryAction = () => this.#press(MessageType.InvokeDetachedModalSecondaryAction, this.config.secondaryAction)
  readonly onCloseAction = () => this.#press(MessageType.InvokeDetachedModalOnCloseAction, this.config.onClose)

  #press(forwarded: Message['type'], action?: () => void) {
    if (this.role === 'detachedModal') this.#publish({ type: forwarded } as Message)
    else action?.()
  }

  #showElsewhere() {
    const config: DetachedConfig = { ...this.config, locale: displayLanguage() }
    this.#publish({ type: MessageType.ShowDetachedModal, source, config })
  }

  #openForMainWindow({ locale, ...config }: DetachedConfig) {
    runInAction(() => {
      i18n.activate(locale)
      this.openModal(config)
    })
  }

  #publish(message: Message) {
    void this.messageBus.publish(message)
  }
}
