import type { ComponentType } from 'react'

/** The window's dialog. There's one at a time: another takes its place. */
export interface PlayerDialogs {
  readonly isShown: boolean
  /** The dialog stands in a window of its own, since the player is only a strip. */
  readonly isDetachedShown?: boolean
  openModal(dialog: PlayerDialog): void
  closeModal(): void
}

/** What a dialog shows. Its buttons close it themselves. */
export interface PlayerDialog {
  component?: ComponentType<any>
  componentProps?: object
  basicModalProps?: {
    title: string
    text: string
    primaryButton: DialogButton
    secondaryButton?: DialogButton
    tertiaryButton?: DialogButton
    /** Below the buttons. */
    postComponent?: string
  }
  variant?: 'fullscreen'
  showCloseIcon?: boolean
  /** Only its buttons close it. */
  isStatic?: boolean
  onDismiss?: () => void
}

export interface DialogButton {
  content: string
  onClick: () => void
}

/** What the dialog that offers a new FTP gets. */
export interface NewFtpDialogProps {
  /** In watts, as the next one. */
  currentFtp: number
  suggestedFtp: number
  acceptNewFtp: () => void
  rejectNewFtp: () => void
}

/** The window around the player. */
export interface ClosingWindow {
  /** While blocked, nothing closes or reloads the window. */
  setCloseBlocked(isBlocked: boolean): void
  /** Tells that somebody wants to close the window, and does it unless that's blocked. */
  handleClose(): void
  /** Each attempt to close it. Answers a function that ends the subscription. */
  subscribeToCloseEvents(listener: () => void): () => void
}

/** Looks whether another workout would do the rider more good today. */
export interface AiWorkoutCheck {
  readonly loading: boolean
  readonly isShown: boolean
  init(plannedActivityId: string | null): unknown
}
