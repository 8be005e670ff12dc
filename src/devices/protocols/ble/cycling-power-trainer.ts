import { SensorType, type TrainerMode } from '../../../enums/devices'
import type { CalibrationResult } from '../behavior'
import { toLittleEndianBytes } from '../bytes'
import { type TrainerModeCommand, type TrainerModeRequest, trainerModeCommand } from '../trainer-modes'
import type { CharacteristicKey, ServiceKey } from './behavior'
import { CyclingPowerReader } from './cycling-power-reader'

/**
 * Base class for trainers that send measurements with the standard Bluetooth service for cycling power, and accept
 * commands in their maker's protocol.
 */
export abstract class CyclingPowerTrainer extends CyclingPowerReader {
  readonly sensorType = SensorType.Trainer
  readonly isTrainer = true
  readonly supportsSpeed = true
  readonly requiresWheelCircumference: boolean = true
  readonly trainerTimeOffset: number | undefined = 1
  abstract readonly supportedTrainerModes: readonly TrainerMode[]
  protected abstract readonly controlPoint: readonly [ServiceKey, CharacteristicKey]
  /** Name, in log lines, of the Bluetooth characteristic that accepts the trainer's commands. */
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

/**
 * Converts a target in watts to two bytes. Negative ones, which can result from matching the trainer to a power meter,
 * become 0, as the trainer would read them as full power.
 */
export const wattsToBytes = (watts: number): number[] => toLittleEndianBytes(Math.max(0, watts), 2)
