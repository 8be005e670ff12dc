import type { ComponentType } from 'react'
import type { MessageBus } from '../../core/bus/message-bus'
import type { Clock } from '../../core/clock'
import type { TaggedLoggerFactory } from '../../core/logging/tagged-logger'
import type { SimpleEmitter } from '../../core/simple-emitter'
import type { DeviceState } from '../../devices/model/active-device-subject'
import type { ControllerInputTarget } from '../../devices/model/controller-input-bridge'
import type { DeviceDiscoveryModel } from '../../devices/model/device-discovery-model'
import type { DeviceTrainerModeConfiguration } from '../../devices/model/trainer-modes/device-trainer-mode-configuration'
import type { TrainerModeConfigurationSession } from '../../devices/model/trainer-modes/trainer-mode-configuration-session'
import type { FtpChangeSource } from '../../domain/ftp'
import type { ExtendInterval } from '../../domain/rides/course'
import type { RecommendationReason } from '../../enums/planning'
import type { WindowDisplayMode } from '../../enums/windows'
import type { MemberService } from '../../members/member-service'
import type { ControlMessage, PlayerStage, PlayerStageType } from '../commands'
import type { CourseAtTick, TargetPower } from '../course/course-at-tick'
import type { PlayedIntervalSummary, RecordedTick } from '../interval-summaries'
import type { WorkoutInfo, WorkoutPlayer } from '../player-core'
import type { WorkoutSummary } from '../workout-summary'
import type { AiWorkoutCheck, ClosingWindow, NewFtpDialogProps, PlayerDialogs } from './surroundings'

export type RidingMode = 'default' | 'group'

/** A page that covers the player while the ride is loaded. */
export type NavigationTarget = 'devices' | 'devicesQuickActions' | 'workoutDetails' | 'settings' | 'account' | 'accepted-ai-replacement'

/** What the window has for each of its rides. */
export interface ViewModelServices {
  readonly messageBus: Pick<MessageBus, 'publish' | 'subscribe'>
  readonly loggers: Pick<TaggedLoggerFactory, 'makeTaggedLogger'>
  readonly members: Pick<MemberService, 'current' | 'update' | 'updateFtp' | 'memberSettingService'>
  readonly trainerModes: Pick<TrainerModeConfigurationSession, 'getUserConfiguration'>
  readonly devices: Pick<DeviceDiscoveryModel, 'lastActiveTrainer'>
  /** Of the devices in use. */
  readonly rideData: { readonly hasPower: boolean }
  readonly modalService: PlayerDialogs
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
  readonly recommendationReason: RecommendationReason | null
  readonly aiWorkoutCheck?: AiWorkoutCheck
  /** For a resumed ride that is left before it goes on. */
  markResumedRideNotInUse(rideGuid: string): Promise<unknown>
}

/** The one object through which screens, keys and shifter buttons see and steer a ride. All of it can be followed. */
export interface WorkoutPlayerViewModel {
  // The ride

  readonly rideGuid: string | null
  readonly workoutId: number | null
  readonly workoutInfo: WorkoutInfo | null
  readonly workoutName: string | null
  readonly isResumedRide: boolean
  readonly recommendationReason: RecommendationReason | null
  readonly hasAiRecommendation: boolean
  readonly isRampTest: boolean
  readonly isFTPTest: boolean
  readonly personalRecordFtpType: FtpChangeSource | null
  readonly isIntroRide: boolean
  readonly mode: RidingMode
  readonly isGroupWorkout: boolean

  // Where it stands

  /** Null before the first start, as the next one. */
  readonly playerStage: PlayerStageType | null
  readonly stage: PlayerStage | null
  readonly isWorkoutEndedByAnyMeans: boolean
  readonly isInPausableState: boolean
  /** The ended ride is stored. */
  readonly isProcessingComplete: boolean
  readonly isClosing: boolean
  /** The second that screens show: the last one ridden, or one that the rider looks at. Null before the first. */
  readonly tickToDisplay: number | null
  readonly lastPlayedTick: number | null
  readonly reportedNextTick: number | null
  readonly remainingTicks: number | null
  readonly displayedTicksLeftInInterval: number | null

  // The course

  readonly course: CourseAtTick | null
  /** In percent. */
  readonly intensity: number
  /** In whole watts, at the second that is shown. */
  readonly targetPowerSameAsNetApp: TargetPower
  readonly isOnLastInterval: boolean
  readonly isNextIntervalIncrease: boolean
  readonly canSkipToNextInterval: boolean
  readonly isExtendIntervalAvailable: boolean
  readonly isUndoExtendIntervalAvailable: boolean

  // What was ridden

  /** Each second once, in order. */
  readonly recordedTicks: readonly RecordedTick[]
  readonly currentIntervalSummary: PlayedIntervalSummary | null
  readonly intervalCompletedEvents: SimpleEmitter<PlayedIntervalSummary>
  readonly workoutSummary: WorkoutSummary

  // Devices

  /** With the smoothed power. */
  readonly deviceState: DeviceState
  readonly isPowerAvailable: boolean
  readonly hasNoPowerWarning: boolean
  /** The rider starts and pauses the ride by pedalling. */
  readonly isPedalToPlayAvailable: boolean
  readonly lastActiveTrainer: { readonly config: DeviceTrainerModeConfiguration | null; readonly isConnected: boolean } | undefined

  // What the rider has chosen to see and hear

  readonly text: { readonly text: string; readonly isInstructionalText: boolean; readonly type?: 'pause' } | null
  readonly isWorkoutTextEnabled: boolean
  readonly isWorkoutTextSoundEnabled: boolean
  readonly isWorkoutIntervalSoundEnabled: boolean
  /** From 0 to 1. */
  readonly audioVolume: number

  // FTP tests

  /** In watts. */
  readonly ftp: number
  readonly originalFtp: number
  readonly recommendedFtp: number | null
  readonly isShowingFtpPrompt: boolean
  readonly testResult: { readonly ftp: number; readonly originalFtp: number; readonly kg: number } | undefined
  readonly hasDisplayedRampTestIntro: boolean
  readonly hasAppendedRampTestCooldown: boolean

  // Looking back

  readonly isShowingSeekDataLossPrompt: boolean
  readonly isShowingRewindButton: boolean
  readonly isRewindButtonFacingLeft: boolean

  // The window

  readonly navigationTarget: NavigationTarget | null
  readonly isMinimal: boolean
  restoreMinimalModeOnNav: boolean
  readonly keyboardInputDisabled: boolean
  readonly isIntensityInputFocused: boolean
  readonly isResistanceOrStandardRangeFocused: boolean
  readonly isAnyModalShown: boolean
  readonly isShowingIgnoreDeviceModal: boolean
  /** For the buttons of a handlebar controller. */
  readonly controllerInputTarget: ControllerInputTarget

  // What riders do

  /** `ignoreNoPowerWarning`: from now on the ride goes without power. */
  play(ignoreNoPowerWarning?: boolean): void
  pause(): void
  save(): void
  discard(): void
  /** By so many points of a percent. */
  intensityChange(step: number): void
  /** Looks at another second, from which the ride will go on. Only before the ride and in a pause. */
  requestSeek(tick: number, suppressWarning?: boolean): void
  /** Back to where the ride stands. */
  rewind(): void
  respondToSeekDataLossPrompt(isAccepted: boolean): void
  /** Answers the second there, or null where no interval follows. */
  skipToNextInterval(): number | null
  extendCurrentInterval(seconds: number): void
  undoExtendInterval(): void
  toggleIsWorkoutTextHidden(): void
  onEndWorkoutClick(request: EndRequest): void
  displayNoPowerWarning(overrides?: { primaryAction?: () => void; secondaryAction?: () => void }): void
  resetNoPowerWarning(): void
  displayRampTestIntroIfNeeded(onCancel: () => void): void
  navigateToWorkoutPlayer(): void
  navigateToDevices(): void
  navigateToSpindown(): void
  navigateToWorkoutDetails(): void
  navigateToSettings(): void
  navigateToAccount(): void
  setAcceptAiSuggestionTarget(): void
  toggleMinimalMode(mode?: WindowDisplayMode): void
  setKeyboardInputDisabled(isDisabled: boolean): void
  setIntensityInputFocused(isFocused: boolean): void
  setResistanceOrStandardRangeFocused(isFocused: boolean): void
  closeApp(): void
  debugSeekToEnd(): void

  // The session

  /** What is to be sent to the player. */
  readonly controlMessages: SimpleEmitter<ControlMessage>
  /** The countdown is over before it began. */
  readonly countdown: { skipCountdown(): void }
  listenToDevices(subscribe: (listener: (state: DeviceState) => void) => () => void): void
  attachToPlayer(player: WorkoutPlayer): void
  dispose(): void
  readonly mostRecentExtension: { readonly extension: ExtendInterval; readonly undoableUntil: number } | null
}

/** How whoever asks to end a ride leaves it. */
export interface EndRequest {
  navigateAway(): void
  saveClickEvent?(): void
  discardClickEvent?(): void
  onSaved?(): void
}
