import { SensorType } from '../../../enums/devices'
import type { CalibrationResult } from '../behavior'
import { CalibratedBehavior } from './calibrated-behavior'

/** Base class for both generations of Kinetic trainers, which scramble all their messages. */
export abstract class KineticTrainer extends CalibratedBehavior {
  readonly sensorType = SensorType.Trainer
  readonly isTrainer = true
  readonly supportsPower = true
  readonly supportsCadence = true
  readonly supportsSpeed = true
  readonly requiresWheelCircumference = true
  readonly supportsSpindownCalibration = true
  readonly spindownCalibrationReadySpeed = 33.8

  get spindownCalibrationResult(): CalibrationResult | null {
    return this.calibration.result
  }

  async requestCalibration() {
    const { device, systemId } = this
    if (!device || !systemId) throw new Error(`${this.name}: Kinetic System ID is undefined.`)
    await this.calibration.start(device, () => this.writeCalibrationStart(systemId))
  }

  protected abstract writeCalibrationStart(systemId: Uint8Array): Promise<void>

  protected finishCalibration(successful: boolean, time: number) {
    this.calibration.finish({ successful, data: { time, timestamp: this.device!.clock.now() } })
  }
}
