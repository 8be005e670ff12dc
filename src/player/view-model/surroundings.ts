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
import type { Notices } from '../ride-persistence'

/** The window's dialog. There's one at a time: another takes its place. */
export interface PlayerDialogs {
  readonly isShown: boolean
  /** The dialog stands in a window of its own, since the player is only a strip. */
  readonly isDetachedShown?: boolean
  /** The very record that was given, so that its owner knows whether it's still the one on screen. */
  readonly config: unknown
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
  /** By this ride or another. Then nothing closes or reloads the window. */
  isCloseBlocked(): boolean
  /** By this ride. */
  setCloseBlocked(isBlocked: boolean): void
  /** Tells that somebody wants to close the window, and does it unless that's blocked. */
  handleClose(): void
  /** Each attempt to close it. Answers a function that ends the subscription. */
  subscribeToCloseEvents(listener: () => void): () => void
}

/** What the window has for each of its rides. */
export interface ViewModelServices {
  readonly messageBus: Pick<MessageBus, 'publish' | 'subscribe'>
  readonly loggers: Pick<TaggedLoggerFactory, 'makeTaggedLogger'>
  readonly members: PlayerMembers
  readonly trainerModes: Pick<TrainerModeConfigurationSession, 'getUserConfiguration'>
  readonly devices: Pick<DeviceDiscoveryModel, 'lastActiveTrainer'>
  /** Of the devices in use. */
  readonly rideData: { readonly hasPower: boolean }
  readonly behaviorFactories: readonly Pick<PlayerBehaviorFactory, 'create'>[]
  readonly modalService: PlayerDialogs
  readonly notices: Notices
  readonly newFtpDialog: ComponentType<NewFtpDialogProps>
  readonly window: ClosingWindow
  readonly clock?: Clock
}

/** The ride that is to be shown. */
export interface ShownRide {
  readonly workoutId: number | null
  /** Of a resumed ride. */
  readonly workoutRecordId: string | null
  readonly mode: RidingMode
  /** The rider's, in watts. */
  readonly memberFtp: number
  /** Of a resumed ride: what it was begun with and is measured by. The rider may have another by now. */
  readonly rideFtp?: number | null
  readonly recommendationReason: RecommendationReason | null
  /** The zone that the workout trains. */
  readonly progressionId: number | null
  /** How hard it is there, with one decimal. */
  readonly progressionLevel: number
  /** What kind of workout it is. */
  readonly profileId: number | null
  /** For a new ride of one rider. */
  readonly aiWorkoutCheck?: AiWorkoutCheckStore
  /** For a resumed ride that is left before it goes on. */
  markResumedRideNotInUse(rideGuid: string): Promise<unknown>
}
