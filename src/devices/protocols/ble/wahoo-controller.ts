import { StandardLevel, TrainerMode } from '../../../enums/devices'
import type { BehaviorDevice } from '../behavior'
import { toLittleEndianBytes } from '../bytes'
import type { CalibrationRun } from '../calibration-run'
import type { BleCharacteristic } from '../gatt/characteristic'
import type { DecodedRecord } from '../gatt/layout'
import { WahooControlPointOpCode as OpCode } from '../gatt/wahoo-control-point'
import type { TrainerModeCommand } from '../trainer-modes'
import { recordOf } from './behavior'
import { CyclingPowerTrainer, wattsToBytes } from './cycling-power-trainer'

/**
 * Base class for trainers that accept commands in Wahoo's protocol and send measurements with the standard Bluetooth
 * service for cycling power. Several makers use it.
 */
export abstract class WahooControlledTrainer extends CyclingPowerTrainer {
  readonly defaultErgPower: number = 60
  readonly defaultTestMode = { Mode: TrainerMode.Standard, Level: StandardLevel.Three } as const
  readonly controller = new WahooCyclingController(this.send, this.calibration)
  protected readonly controlPoint = ['CyclingPower', 'WahooCyclingPowerControlPoint'] as const
  protected override readonly controlPointLabel = 'Controller'

  get supportedTrainerModes() {
    return [TrainerMode.Erg, TrainerMode.Resistance, TrainerMode.Standard]
  }

  override onBLECharacteristicNotify(serviceUuid: string, characteristic: BleCharacteristic) {
    super.onBLECharacteristicNotify(serviceUuid, characteristic)
    const answer = recordOf(characteristic, ...this.controlPoint)
    if (answer) this.controller.onValue(answer)
  }

  async requestCalibration() {
    if (this.device) await this.controller.startSpindown(this.device)
  }

  protected apply(command: TrainerModeCommand) {
    return this.controller.apply(command)
  }
}

const fullResistance = 0x3fff

export class WahooCyclingController {
  #currentMode = TrainerMode.Standard
  /** True while a calibration waits for the trainer to confirm that it has left ERG mode, in which it holds a fixed power. */
  #isLeavingErg = false

  constructor(
    private readonly write: (bytes: readonly number[]) => Promise<void>,
    private readonly calibration: CalibrationRun,
  ) {}

  async apply(command: TrainerModeCommand) {
    const bytes = commandBytes(command)
    this.#currentMode = command.Mode
    await this.write(bytes)
  }

  /** Starts a calibration, for which the wheel has to roll to a stop. Leaves ERG mode first, as the trainer would brake the wheel. */
  async startSpindown(device: BehaviorDevice) {
    await this.calibration.start(device, async () => {
      this.#isLeavingErg = this.#currentMode === TrainerMode.Erg
      if (this.#isLeavingErg) await this.apply({ Mode: TrainerMode.Standard, Level: StandardLevel.Three })
      else await this.write([OpCode.TrainerInitSpindown])
    })
  }

  onValue({ response, event, timestamp }: DecodedRecord) {
    const { calibration } = this
    if (!calibration.isUnderway) return
    if (response?.key === OpCode.TrainerSetStandardMode && this.#isLeavingErg) {
      this.#isLeavingErg = false
      this.write([OpCode.TrainerInitSpindown]).catch(() => calibration.finish({ successful: false }))
    }
    if (response?.key === OpCode.TrainerInitSpindown) {
      if (response.success) calibration.ready()
      else calibration.finish({ successful: false })
    }
    if (event && calibration.isReady) {
      const { time, temperature, offset } = event
      // A calibration result with only zeros means that the wheel didn't roll to a stop properly.
      const successful = time !== 0 || offset !== 0
      calibration.finish(successful ? { successful, data: { time, temperature, offset, timestamp } } : { successful })
    }
  }
}

/** Converts a command to the bytes for the trainer. Throws for values that the trainer would misread. */
function commandBytes(command: TrainerModeCommand): number[] {
  switch (command.Mode) {
    case TrainerMode.Resistance: {
      const { Scale } = command
      if (!(Scale >= 0 && Scale <= 1)) throw new Error('Resistance scale must be in the range [0, 1]')
      // The trainer's scale for resistance is inverted: 0 is the strongest.
      return [OpCode.TrainerSetResistanceMode, ...toLittleEndianBytes(fullResistance * (1 - Scale), 2)]
    }
    case TrainerMode.Standard:
      if (!(command.Level >= 0 && command.Level <= 9)) throw new Error('Standard level must be in the range [0, 9]')
      return [OpCode.TrainerSetStandardMode, command.Level]
    case TrainerMode.Erg:
      if (command.Power > 0xffff) throw new Error("Can't set target watts above 65535")
      return [OpCode.TrainerSetErgMode, ...wattsToBytes(command.Power)]
  }
}
