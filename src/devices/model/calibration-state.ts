import type { DateTime } from 'luxon'
import { makeObservable, observableRef, runInAction } from 'mobx'

/** How the calibration of a device goes, for the screens. Whoever runs it tells what changes. */
export class ZeroCalibrationState {
  /** It can be requested. */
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
  /** In °C. */
  readonly temp: number | null
  /** In seconds. */
  readonly time: number | null
}

/** Of trainers. In this order: requested, ready, fast enough, completed. */
export class SpindownCalibrationState extends ZeroCalibrationState {
  /** The trainer waits for the rider to speed up. */
  calibrationReady = false
  targetSpeedReached = false
  spindownCompleted = false
  /** There by the time that `spindownCompleted` turns true, unless the trainer tells no figures. */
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
