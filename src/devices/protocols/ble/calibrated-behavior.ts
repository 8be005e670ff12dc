import type { BehaviorDevice } from '../behavior'
import { CalibrationRun } from '../calibration-run'
import { DeviceInformationBehavior } from './behavior'

/** Base class for the protocols of trainers and power meters, most of which can be calibrated. */
export abstract class CalibratedBehavior extends DeviceInformationBehavior {
  protected readonly calibration: CalibrationRun = new CalibrationRun()

  override init(device: BehaviorDevice) {
    super.init(device)
    this.disposers.add(() => this.calibration.cancel())
  }

  get isCalibrating(): boolean {
    return this.calibration.isUnderway
  }

  get isCalibrationReady(): boolean {
    return this.calibration.isReady
  }

  async cancelCalibration() {
    this.calibration.cancel()
  }
}
