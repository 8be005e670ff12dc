import { makeAutoObservable, reaction } from 'mobx'
import type { Clock } from '../../core/clock'
import { SimpleEmitter } from '../../core/simple-emitter'
import type { DeviceState } from '../../devices/model/active-device-subject'
import { CalibrationCountdown } from '../../devices/model/calibration/countdown'

export enum PlayPauseSource {
  Pedaling = 0,
  Manual = 1,
  /** Whoever leads a group. */
  RemoteMaster = 2,
}

export interface PlayPauseProposal {
  /** True to play, false to pause. */
  readonly playPause: boolean
  readonly reason: PlayPauseSource
  /** Why the ride is to pause. */
  readonly payload?: string
}

/** Any of these shows that somebody rides: a cadence at once, a power only when it lasts, as meters tremble. */
const startsAt = { cadence: 50, watts: 20, afterMilliseconds: 3000 }
/** Without readings for so many seconds the rider counts as gone. */
const patience = 2

/**
 * Finds out from the readings when a rider wants to start and to pause, and brings that together with the buttons. It only
 * proposes: the same again with each reading, as long as it holds.
 */
export class PedalToPlayController {
  readonly playPauseProposals = new SimpleEmitter<PlayPauseProposal>()
  /** After a pause by hand the rider may pedal on. */
  isWaitingForStopPedaling = false
  /** After a start by hand the rider may need a moment. */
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

  /** For a rider who comes back to the player on the pedals. */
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

  /** Zeros tell of a rider who stands still, but not whether the sensor is back. */
  #listenForSilence(isSilent: boolean) {
    const { isCountingDown, finished } = this.#silence
    const isKnown = isCountingDown || finished
    if (isSilent && !isKnown) this.#silence.startCountdown()
    else if (this.isPedaling && isKnown) this.#silence.reset()
  }
}
