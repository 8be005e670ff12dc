import { actionBound, makeObservable, observable, observableRef } from 'mobx'
import type { ComponentType } from 'react'
import type { ModalProps } from './modal'
import type { BasicModalContentProps } from './modal-content'

/** What to show, and how. All else goes to the `Modal`. */
export interface ModalConfig<Props extends object = any> extends Omit<ModalProps, 'isShown' | 'hide' | 'children'> {
  /** The content, with its properties. */
  component?: ComponentType<Props>
  componentProps?: Props
  /** The usual content, where there's no `component`. */
  basicModalProps?: BasicModalContentProps
  /** What Escape, the backdrop and the close button do instead of closing the dialog. */
  onDismiss?: () => void
}

/** The window's own dialog. There's one at a time: another takes its place. */
export class ModalStore {
  isShown = false
  /** The very record that was given, so that its owner knows whether it's still the one on screen. */
  config: ModalConfig | null = null

  constructor() {
    makeObservable(this, {
      isShown: observable,
      config: observableRef,
      openModal: actionBound,
      closeModal: actionBound,
      toggleModal: actionBound,
    })
  }

  /** Answers how to close this dialog. Another may have taken its place by then, and stays. */
  openModal<Props extends object>(config: ModalConfig<Props>): () => void {
    this.config = config
    this.isShown = true
    return () => {
      if (this.config === config) this.closeModal()
    }
  }

  closeModal() {
    this.isShown = false
    this.config = null
  }

  /** Hides the dialog, or shows the same one again. */
  toggleModal() {
    this.isShown = !this.isShown
  }
}

export const modalStore = new ModalStore()
