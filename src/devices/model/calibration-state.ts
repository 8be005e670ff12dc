import type { DateTime } from 'luxon'
import { makeObservable, observableRef, runInAction } from 'mobx'

/** Progress and result of a device's calibration, as screens show them. `CalibrationSession` updates them. */
export class ZeroCalibrationState {
  /** True when the rider can start a calibration of the device. */
  enabled = false
  isCalibrating = false
  calibrationFailed = false
  calibrationFailedMessage = ''

  constructor() {
    makeObservable(this, {
      enabled: observableRef,
      isCalibrating: observableRef,
      calibrationFailed: observableRef,
      calibrationFailedMessage: observableRef,
    })
  }

  calibrationEnabledChanged(enabled: boolean) {
    runInAction(() => (this.enabled = enabled))
  }

  isCalibratingChanged(isCalibrating: boolean) {
    runInAction(() => (this.isCalibrating = isCalibrating))
  }

  calibrationFailedChanged(failed: boolean, message: string) {
    runInAction(() => {
      this.calibrationFailed = failed
      this.calibrationFailedMessage = message
    })
  }
}

export interface Spindown {
  readonly offset: number | null
  readonly completed: DateTime
  /** Temperature in °C. */
  readonly temp: number | null
  /** Duration of the spin-down in seconds. */
  readonly time: number | null
}

/**
 * Progress of a trainer's spin-down, a calibration for which the rider speeds up and then lets the wheel roll to a
 * stop. Its steps: requested, ready, target speed reached, completed.
 */
export class SpindownCalibrationState extends ZeroCalibrationState {
  /** True when the trainer waits for the rider to speed up for the calibration. */
  calibrationReady = false
  targetSpeedReached = false
  spindownCompleted = false
  /** What the trainer measured in the spin-down. Set before `spindownCompleted` turns true, or null when the trainer reports no figures. */
  lastSpindown: Spindown | null = null

  constructor() {
    super()
    makeObservable(this, {
      calibrationReady: observableRef,
      targetSpeedReached: observableRef,
      spindownCompleted: observableRef,
      lastSpindown: observableRef,
    })
  }

  calibrationReadyChanged(isReady: boolean) {
    runInAction(() => (this.calibrationReady = isReady))
  }

  targetSpeedReachedChanged(isReached: boolean) {
    runInAction(() => (this.targetSpeedReached = isReached))
  }

  spindownCompletedChanged(isCompleted: boolean) {
    runInAction(() => (this.spindownCompleted = isCompleted))
  }

  lastSpindownChanged(spindown: Spindown | null) {
    runInAction(() => (this.lastSpindown = spindown))
  }
}
