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

/** Opens and closes dialogs in the window. There is only one at a time: opening another replaces it. */
export interface PlayerDialogs {
  readonly isShown: boolean
  /** True if the dialog is in a window of its own, because the main window is reduced to a narrow strip. */
  readonly isDetachedShown?: boolean
  /** The object that was passed to `openModal`. Its caller can compare it to find out whether the dialog is still open. */
  readonly config: unknown
  openModal(dialog: PlayerDialog): void
  closeModal(): void
}

/** Content of a dialog. The functions of its buttons have to close it. */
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
  /** True if only the buttons close the dialog, and no click beside it. */
  isStatic?: boolean
  onDismiss?: () => void
}

export interface DialogButton {
  content: string
  onClick: () => void
}

/** Values and functions for the dialog that offers the rider a new FTP. */
export interface NewFtpDialogProps {
  /** FTPs in watts. */
  currentFtp: number
  suggestedFtp: number
  acceptNewFtp: () => void
  rejectNewFtp: () => void
}

/** The window in which the ride takes place. */
export interface ClosingWindow {
  /** True if this or another ride prevents the window from being closed or reloaded. */
  isCloseBlocked(): boolean
  /** Sets whether this ride prevents closing. */
  setCloseBlocked(isBlocked: boolean): void
  /** Tells all listeners that the rider wants to close the window, and closes it unless a ride prevents that. */
  handleClose(): void
  /** Calls the listener at each attempt to close the window. Returns a function that unsubscribes. */
  subscribeToCloseEvents(listener: () => void): () => void
}

/** Services that a window provides for the ride in it. */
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

/** The ride that is to be shown on the screen. */
export interface ShownRide {
  readonly workoutId: number | null
  /** Id of an interrupted ride that continues; null for a new one. */
  readonly workoutRecordId: string | null
  readonly mode: RidingMode
  /** The member's current FTP in watts. */
  readonly memberFtp: number
  /**
   * FTP in watts of an interrupted ride that continues. Its stress score and the like are computed from it, even if the member's FTP has
   * changed since.
   */
  readonly rideFtp?: number | null
  readonly recommendationReason: RecommendationReason | null
  /** Zone that the workout trains. */
  readonly progressionId: number | null
  /** Level that tells how hard the workout is in its training zone, with one decimal. */
  readonly progressionLevel: number
  /** Id of the workout's kind of intervals, such as those that alternate above and below FTP. */
  readonly profileId: number | null
  /** Looks for a workout that suits the rider better than the chosen one. Undefined for resumed and group rides. */
  readonly aiWorkoutCheck?: AiWorkoutCheckStore
  /** Called if the rider opens an interrupted ride and leaves it before continuing. The ride is no longer marked as being recorded. */
  markResumedRideNotInUse(rideGuid: string): Promise<unknown>
}
