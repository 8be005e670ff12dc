import { makeAutoObservable, reaction } from 'mobx'
import type { Clock } from '../../core/clock'
import { SimpleEmitter } from '../../core/simple-emitter'
import type { DeviceState } from '../../devices/model/active-device-subject'
import { CalibrationCountdown } from '../../devices/model/calibration/countdown'

export enum PlayPauseSource {
  Pedaling = 0,
  Manual = 1,
  /** The leader of the group. */
  RemoteMaster = 2,
}

export interface PlayPauseProposal {
  /** True to play, false to pause. */
  readonly playPause: boolean
  readonly reason: PlayPauseSource
  /** Reason for the pause, such as `pausedByNavigation`. */
  readonly payload?: string
}

/**
 * Values that start the ride: either a cadence, or a power that lasts for some time, since power meters fluctuate without a
 * rider.
 */
const startsAt = { cadence: 50, watts: 20, afterMilliseconds: 3000 }
/** Seconds without readings after which the ride is paused. */
const patience = 2

/**
 * Detects from readings when the rider starts and stops pedalling, and combines that with the buttons. It emits proposals,
 * which are repeated with each reading; `PlayPauseArbiter` decides.
 */
export class PedalToPlayController {
  readonly playPauseProposals = new SimpleEmitter<PlayPauseProposal>()
  /** True after a pause by button until the rider stops pedalling: until then pedalling doesn't start the ride. */
  isWaitingForStopPedaling = false
  /** True after a start by button until the rider pedals: until then standing still doesn't pause the ride. */
  isWaitingForPedaling = false
  isP2pEnabledByMember = false
  isP2pAllowedByBehavior = true
  isSpectatorMode = false
  isPedalDevicePresent = false
  isPedalingAboveThreshold = false
  private isPedaling = false
  private powerSince: number | null = null
  readonly #silence: CalibrationCountdown
  readonly #stop: () => void

  constructor(private readonly clock: Clock) {
    makeAutoObservable<this, 'clock' | 'isPedaling' | 'powerSince'>(this, {
      playPauseProposals: false,
      clock: false,
      isPedaling: false,
      powerSince: false,
    })
    this.#silence = new CalibrationCountdown(clock, patience)
    this.#stop = reaction(
      () => this.#silence.finished,
      (isGone) => isGone && this.pause(PlayPauseSource.Pedaling),
    )
  }

  get isP2pAllowed(): boolean {
    return this.isP2pAllowedByBehavior && this.isP2pEnabledByMember && !this.isSpectatorMode
  }

  get isPedalToPlayAvailable(): boolean {
    return this.isP2pAllowed && this.isPedalDevicePresent && !this.isWaitingForStopPedaling
  }

  onDeviceState({ cadence, instantaneousPower, isPedalingAvailable }: DeviceState) {
    const power = instantaneousPower ?? 0
    const now = this.clock.now()
    this.isPedaling = (cadence ?? 0) > 0 || power > 0
    this.#listenForSilence(cadence === null && instantaneousPower === null)
    if (this.isPedaling) this.isWaitingForPedaling = false
    else this.isWaitingForStopPedaling = false
    this.isPedalDevicePresent = isPedalingAvailable
    this.powerSince = power >= startsAt.watts ? (this.powerSince ?? now) : null
    const hasPowerLasted = this.powerSince !== null && now - this.powerSince > startsAt.afterMilliseconds
    this.isPedalingAboveThreshold = (cadence ?? 0) >= startsAt.cadence || hasPowerLasted
    if (!this.isWaitingForStopPedaling && this.isPedalingAboveThreshold) this.play(PlayPauseSource.Pedaling)
    else if (!this.isPedaling && !this.isWaitingForPedaling && !this.#silence.isCountingDown) this.pause(PlayPauseSource.Pedaling)
  }

  onManualPlay() {
    this.isWaitingForPedaling = !this.isPedaling
    this.play(PlayPauseSource.Manual)
  }

  onManualPause(payload?: string) {
    this.isWaitingForStopPedaling = this.isPedaling
    this.pause(PlayPauseSource.Manual, payload)
  }

  onRemotePlay() {
    this.play(PlayPauseSource.RemoteMaster)
  }

  onRemotePause() {
    this.pause(PlayPauseSource.RemoteMaster)
  }

  /** Lets pedalling start the ride without a stop before. Used when the rider returns to the player. */
  doNotRequireCompleteStopBeforePlayingOneTimeOnly() {
    this.isWaitingForStopPedaling = false
  }

  onMemberP2pSetting(isEnabled: boolean) {
    this.isP2pEnabledByMember = isEnabled
  }

  onSpectatorMode(isOn: boolean) {
    this.isSpectatorMode = isOn
  }

  setIsP2pAllowedByBehavior(isAllowed: boolean) {
    this.isP2pAllowedByBehavior = isAllowed
  }

  play(reason: PlayPauseSource) {
    this.#propose({ playPause: true, reason })
  }

  pause(reason: PlayPauseSource, payload?: string) {
    this.#propose({ playPause: false, reason, payload })
  }

  dispose() {
    this.#stop()
    this.#silence.reset()
  }

  #propose(proposal: PlayPauseProposal) {
    if (proposal.reason !== PlayPauseSource.Pedaling || this.isP2pAllowed) this.playPauseProposals.emit(proposal)
  }

  /**
   * Starts a countdown when readings are missing. Only pedalling ends it: a reading of 0 doesn't prove that the sensor works
   * again.
   */
  #listenForSilence(isSilent: boolean) {
    const { isCountingDown, finished } = this.#silence
    const isKnown = isCountingDown || finished
    if (isSilent && !isKnown) this.#silence.startCountdown()
    else if (this.isPedaling && isKnown) this.#silence.reset()
  }
}
