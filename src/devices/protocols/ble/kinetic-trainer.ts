import { SensorType } from '../../../enums/devices'
import type { BehaviorDevice, CalibrationResult } from '../behavior'
import { CalibrationRun } from '../calibration-run'
import { DeviceInformationBehavior } from './behavior'

/** What both generations of this maker share. They scramble all they send and take. */
export abstract class KineticTrainer extends DeviceInformationBehavior {
  readonly sensorType = SensorType.Trainer
  readonly isTrainer = true
  readonly supportsPower = true
  readonly supportsCadence = true
  readonly supportsSpeed = true
  readonly requiresWheelCircumference = true
  readonly supportsSpindownCalibration = true
  readonly spindownCalibrationReadySpeed = 33.8
  protected readonly calibration = new CalibrationRun()

  get isCalibrating(): boolean {
    return this.calibration.isUnderway
  }

  get isCalibrationReady(): boolean {
    return this.calibration.isReady
  }

  get spindownCalibrationResult(): CalibrationResult | null {
    return this.calibration.result
  }

  override init(device: BehaviorDevice) {
    super.init(device)
    this.disposers.add(() => this.calibration.cancel())
  }

  async requestCalibration() {
    const { device, systemId } = this
    if (!device || !systemId) throw new Error(`${this.name}: Kinetic System ID is undefined.`)
    await this.calibration.start(device, () => this.writeCalibrationStart(systemId))
  }

  async cancelCalibration() {
    this.calibration.cancel()
  }

  protected abstract writeCalibrationStart(systemId: Uint8Array): Promise<void>

  protected finishCalibration(successful: boolean, time: number) {
    this.calibration.finish({ successful, data: { time, timestamp: this.device!.clock.now() } })
  }
}
