import { makeObservable, observable } from 'mobx'
import { CalibrationRun } from './calibration-run'
import { FitnessEquipmentPage, readCalibrationProgress, readCalibrationResponse } from './fitness-equipment'

/**
 * A spin-down in the language of fitness equipment: the rider speeds up and stops pedalling, and the trainer knows its friction
 * from how long the wheel rolls.
 */
export class EquipmentCalibration extends CalibrationRun {
  /** In km/h, as the trainer has told. */
  readySpeed = 32

  constructor() {
    super()
    makeObservable(this, { readySpeed: observable })
  }

  /** Takes all pages of the trainer, inside an action. */
  hear(page: readonly number[], now: number) {
    if (page[0] === FitnessEquipmentPage.Calibration) this.finish(readCalibrationResponse(page, now))
    if (page[0] !== FitnessEquipmentPage.CalibrationInProgress || !this.isUnderway) return
    const { isPending, readySpeed } = readCalibrationProgress(page)
    if (isPending) {
      this.readySpeed = readySpeed ?? this.readySpeed
      this.ready()
    }
    // Once it has begun, a page of its own tells how it went.
    else if (this.isReady) this.cancel()
    else this.finish({ successful: false })
  }
}
