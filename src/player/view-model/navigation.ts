import { makeAutoObservable } from 'mobx'
import type { Clock } from '../../core/clock'
import { WindowDisplayMode } from '../../enums/windows'
import type { WorkoutPlayerViewModel } from './workout-player-view-model'

/** Pages that the rider can open during a ride. They cover the workout. */
export type NavigationTarget = 'devices' | 'devicesQuickActions' | 'workoutDetails' | 'settings' | 'account' | 'accepted-ai-replacement'

/** Knows whether the rider has opened another page over the workout, and whether the window is reduced to a narrow strip. */
export class PlayerNavigationStore {
  navigationTarget: NavigationTarget | null = null
  isMinimal = false
  /** True while a page or dialog needs the whole window. Afterwards the window becomes a narrow strip again. */
  restoreMinimalModeOnNav = false
  keyboardInputDisabled = false

  constructor(
    private readonly player: WorkoutPlayerViewModel,
    private readonly clock: Clock,
    private readonly handleRampTestEnd: () => void,
  ) {
    makeAutoObservable<this, 'player' | 'clock' | 'handleRampTestEnd'>(this, { player: false, clock: false, handleRampTestEnd: false })
  }

  /** Reduces the window to a narrow strip or restores it. With `mode` it does what that says. */
  toggleMinimalMode(mode?: WindowDisplayMode) {
    const { logger, modalService, isShowingIgnoreDeviceModal } = this.player
    logger.logWithoutIndexing(`toggleMinimalMode: ${mode}`)
    if (modalService.isShown || (isShowingIgnoreDeviceModal && !this.isMinimal)) return
    this.isMinimal = mode === undefined ? !this.isMinimal : mode === WindowDisplayMode.Minimal
  }

  setNavigationTarget(target: NavigationTarget | null) {
    const { logger } = this.player
    if (target === null) {
      logger.logWithoutIndexing('Navigating to workout player')
      this.restoreMinimalMode()
      if (this.navigationTarget !== null) this.#returned()
    } else {
      this.leaveMinimalModeForNow()
      logger.logWithoutIndexing(`Navigating to in-ride page: ${target}`)
    }
    this.navigationTarget = target
  }

  leaveMinimalModeForNow() {
    if (!this.isMinimal) return
    this.restoreMinimalModeOnNav = true
    this.toggleMinimalMode(WindowDisplayMode.Normal)
  }

  restoreMinimalMode() {
    if (!this.restoreMinimalModeOnNav) return
    this.toggleMinimalMode(WindowDisplayMode.Minimal)
    this.restoreMinimalModeOnNav = false
  }

  navigateToWorkoutPlayer() {
    this.#show(null)
  }

  navigateToDevices() {
    this.#show('devices')
  }

  navigateToSpindown() {
    this.#show('devicesQuickActions')
  }

  navigateToWorkoutDetails() {
    this.#show('workoutDetails')
  }

  navigateToSettings() {
    this.#show('settings')
  }

  navigateToAccount() {
    this.#show('account')
  }

  setAcceptAiSuggestionTarget() {
    this.setNavigationTarget('accepted-ai-replacement')
  }

  setKeyboardInputDisabled(isDisabled: boolean) {
    this.keyboardInputDisabled = isDisabled
  }

  #show(target: NavigationTarget | null) {
    this.setNavigationTarget(target)
    this.keyboardInputDisabled = target !== null
  }

  /**
   * Called when the rider returns from another page, which has paused the ride. A ramp test only continues if the rider is pedalling; else
   * they are asked whether to end it.
   */
  #returned() {
    const { playPause, isRampTest, stage } = this.player
    playPause.doNotRequireCompleteStopBeforePlayingOneTimeOnly()
    const isAboutToPlay = this.player.isPedalToPlayAvailable && playPause.isPedalingAboveThreshold
    // Pass on the current sensor readings, since sensors only report changes: if the rider pedals steadily, the ride wouldn't continue.
    this.clock.after(0, () => playPause.onDeviceState(this.player.deviceState))
    if (isRampTest && stage !== null && !isAboutToPlay) this.clock.after(0, this.handleRampTestEnd)
  }
}
