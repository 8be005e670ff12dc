import { makeObservable, observable } from 'mobx'
import { CalibrationRun } from './calibration-run'
import { FitnessEquipmentPage, readCalibrationProgress, readCalibrationResponse } from './fitness-equipment'

/**
 * A spin-down over the ANT+ fitness equipment protocol: the rider speeds up and stops pedalling, and the trainer
 * computes its friction from how long the wheel rolls.
 */
export class EquipmentCalibration extends CalibrationRun {
  /** Speed in km/h that the rider must reach, as reported by the trainer. */
  readySpeed = 32

  constructor() {
    super()
    makeObservable(this, { readySpeed: observable })
  }

  /** Handles each page of the trainer. Must be called inside an action. */
  hear(page: readonly number[], now: number) {
    if (page[0] === FitnessEquipmentPage.Calibration) this.finish(readCalibrationResponse(page, now))
    if (page[0] !== FitnessEquipmentPage.CalibrationInProgress || !this.isUnderway) return
    const { isPending, readySpeed } = readCalibrationProgress(page)
    if (isPending) {
      this.readySpeed = readySpeed ?? this.readySpeed
      this.ready()
    }
    // Don't report a failure here: a calibration that has begun ends with a result on another page.
    else if (this.isReady) this.cancel()
    else this.finish({ successful: false })
  }
}
