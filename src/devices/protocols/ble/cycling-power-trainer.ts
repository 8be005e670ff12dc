import { SensorType, type TrainerMode } from '../../../enums/devices'
import type { CalibrationResult } from '../behavior'
import { toLittleEndianBytes } from '../bytes'
import { type TrainerModeCommand, type TrainerModeRequest, trainerModeCommand } from '../trainer-modes'
import type { CharacteristicKey, ServiceKey } from './behavior'
import { CyclingPowerReader } from './cycling-power-reader'

/** The base of trainers that measure in the standard way and take commands in their maker's language. */
export abstract class CyclingPowerTrainer extends CyclingPowerReader {
  readonly sensorType = SensorType.Trainer
  readonly isTrainer = true
  readonly supportsSpeed = true
  readonly requiresWheelCircumference: boolean = true
  readonly trainerTimeOffset: number | undefined = 1
  abstract readonly supportedTrainerModes: readonly TrainerMode[]
  protected abstract readonly controlPoint: readonly [ServiceKey, CharacteristicKey]
  /** For the log. */
  protected readonly controlPointLabel: string = 'Control point'

  get trainerUpTimeOffset(): number | undefined {
    return this.trainerTimeLeads.up
  }

  get trainerDownTimeOffset(): number | undefined {
    return this.trainerTimeLeads.down
  }

  get spindownCalibrationResult(): CalibrationResult | null {
    return this.calibration.result
  }

  async setTrainerMode(request: TrainerModeRequest) {
    const exists = Boolean(this.characteristic(...this.controlPoint))
    this.logger.log(`Setting trainer mode. ${this.controlPointLabel} exists: ${exists}, trainerMode: ${JSON.stringify(request)}`)
    await this.apply(trainerModeCommand(request))
  }

  protected abstract apply(command: TrainerModeCommand): Promise<void>

  protected readonly send = (bytes: readonly number[]) => this.write(...this.controlPoint, bytes)
}

/** Less than nothing, as a power match can ask for, would arrive as full power. */
export const wattsToBytes = (watts: number): number[] => toLittleEndianBytes(Math.max(0, watts), 2)
