import type { ComponentType } from 'react'
import type { MessageBus } from '../../core/bus/message-bus'
import type { Clock } from '../../core/clock'
import type { TaggedLoggerFactory } from '../../core/logging/tagged-logger'
import type { DeviceDiscoveryModel } from '../../devices/model/device-discovery-model'
import type { TrainerModeConfigurationSession } from '../../devices/model/trainer-modes/trainer-mode-configuration-session'
import type { RecommendationReason } from '../../enums/planning'
import type { AiWorkoutCheckStore } from '../ai-workout-check'
import type { PlayerBehaviorFactory, RidingMode } from '../behavior'
import type { PlayerMembers } from '../member-store'
import type { RideNotices } from '../ride-persistence'

/** The dialog of the window. There is only one: opening another replaces it. */
export interface PlayerDialogs {
  readonly isShown: boolean
  /** True if the dialog is in a window of its own, because the player is minimised to a strip. */
  readonly isDetachedShown?: boolean
  /** The object that was passed to `openModal`. Its caller can tell by identity whether the dialog is still open. */
  readonly config: unknown
  openModal(dialog: PlayerDialog): void
  closeModal(): void
}

/** Content of a dialog. The callbacks of its buttons have to close it. */
export interface PlayerDialog {
  component?: ComponentType<any>
  componentProps?: object
  basicModalProps?: {
    title: string
    text: string
    primaryButton: DialogButton
    secondaryButton?: DialogButton
    tertiaryButton?: DialogButton
    /** Text below the buttons. */
    postComponent?: string
  }
  variant?: 'fullscreen'
  showCloseIcon?: boolean
  /** True if only the buttons close the dialog. */
  isStatic?: boolean
  onDismiss?: () => void
}

export interface DialogButton {
  content: string
  onClick: () => void
}

/** Props of the dialog that offers a new FTP. */
export interface NewFtpDialogProps {
  /** FTPs in watts. */
  currentFtp: number
  suggestedFtp: number
  acceptNewFtp: () => void
  rejectNewFtp: () => void
}

/** The window in which the player runs. */
export interface ClosingWindow {
  /** True if this or another ride prevents the window from being closed or reloaded. */
  isCloseBlocked(): boolean
  /** Sets whether this ride prevents closing. */
  setCloseBlocked(isBlocked: boolean): void
  /** Notifies the listeners of close events, and closes the window unless that's blocked. */
  handleClose(): void
  /** Calls the listener at each attempt to close the window. Returns a function that unsubscribes. */
  subscribeToCloseEvents(listener: () => void): () => void
}

/** Services of the window that the view model uses. */
export interface ViewModelServices {
  readonly messageBus: Pick<MessageBus, 'publish' | 'subscribe'>
  readonly loggers: Pick<TaggedLoggerFactory, 'makeTaggedLogger'>
  readonly members: PlayerMembers
  readonly trainerModes: Pick<TrainerModeConfigurationSession, 'getUserConfiguration'>
  readonly devices: Pick<DeviceDiscoveryModel, 'lastActiveTrainer'>
  /** Readings of the active devices. */
  readonly rideData: { readonly hasPower: boolean }
  readonly behaviorFactories: readonly Pick<PlayerBehaviorFactory, 'create'>[]
  readonly modalService: PlayerDialogs
  readonly notices: RideNotices
  readonly newFtpDialog: ComponentType<NewFtpDialogProps>
  readonly window: ClosingWindow
  readonly clock?: Clock
}

/** The ride for which a view model is created. */
export interface ShownRide {
  readonly workoutId: number | null
  /** Id of the ride if it's resumed; null for a new one. */
  readonly workoutRecordId: string | null
  readonly mode: RidingMode
  /** The member's current FTP in watts. */
  readonly memberFtp: number
  /** FTP of a resumed ride in watts. It stays the basis of the ride's figures even if the member's FTP has changed since. */
  readonly rideFtp?: number | null
  readonly recommendationReason: RecommendationReason | null
  /** Zone that the workout trains. */
  readonly progressionId: number | null
  /** Level of the workout in its zone, with one decimal. */
  readonly progressionLevel: number
  /** Id of the workout's profile, such as over-unders. */
  readonly profileId: number | null
  /** Check for a better workout. Only new rides of a single rider have it. */
  readonly aiWorkoutCheck?: AiWorkoutCheckStore
  /** Releases a resumed ride that is left before it continues. */
  markResumedRideNotInUse(rideGuid: string): Promise<unknown>
}
