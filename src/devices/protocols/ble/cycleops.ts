import { StandardLevel, TrainerMode } from '../../../enums/devices'
import type { BehaviorDevice } from '../behavior'
import { readLittleEndian, toLittleEndianBytes } from '../bytes'
import type { CalibrationRun } from '../calibration-run'
import type { BleCharacteristic } from '../gatt/characteristic'
import { defaultSpindownReadySpeed } from '../gatt/fitness-machine'
import type { TrainerModeCommand } from '../trainer-modes'
import { advertises, type BehaviorFactory, behaviorFactory, isCharacteristic } from './behavior'
import { CyclingPowerTrainer, wattsToBytes } from './cycling-power-trainer'

export class PowerBeamProBLEBehavior extends CyclingPowerTrainer {
  override readonly supportsCadence: boolean = false
  readonly defaultErgPower = 60
  readonly defaultTestMode = { Mode: TrainerMode.Standard, Level: StandardLevel.Three } as const
  readonly supportedTrainerModes = [TrainerMode.Erg, TrainerMode.Standard]
  readonly supportsSpindownCalibration = true
  readonly spindownCalibrationReadySpeed = defaultSpindownReadySpeed
  protected readonly controlPoint = ['PowerBeam', 'PowerBeamControlPoint'] as const
  readonly #controller = new CycleOpsController(this.send, this.calibration)

  async requestCalibration() {
    const needsWarmUp = !/powerbeam/i.test(this.device?.ble?.advertisingName ?? '')
    if (this.device) await this.#controller.startCalibration(this.device, needsWarmUp)
  }

  override onBLECharacteristicNotify(serviceUuid: string, characteristic: BleCharacteristic) {
    super.onBLECharacteristicNotify(serviceUuid, characteristic)
    if (characteristic.raw && isCharacteristic(characteristic, ...this.controlPoint))
      this.#controller.onValue(characteristic.raw, this.device!.clock.now())
  }

  protected apply(command: TrainerModeCommand) {
    return this.#controller.apply(command)
  }
}

export class CycleOpsMagnusBeamProBLEBehavior extends PowerBeamProBLEBehavior {
  override readonly supportsCadence = true
}

export class CycleOpsHammerBLEBehavior extends PowerBeamProBLEBehavior {
  override readonly supportsCadence = true
}

const powerBeam = behaviorFactory('PowerBeamProBLEBehavior', PowerBeamProBLEBehavior, () => true)
const magnus = behaviorFactory('CycleOpsMagnusBeamProBLEBehavior', CycleOpsMagnusBeamProBLEBehavior, () => true)
const hammer = behaviorFactory('CycleOpsHammerBLEBehavior', CycleOpsHammerBLEBehavior, () => true)

export const powerBeamBehaviorFactory: BehaviorFactory = {
  needsMoreInfo: () => false,
  create(peripheral, loggers) {
    const name = peripheral.advertisingName?.toLowerCase() ?? ''
    const kind = name.includes('magnus') ? magnus : name.includes('hammer') ? hammer : powerBeam
    return advertises(peripheral, 'PowerBeam') ? kind.create(peripheral, loggers) : undefined
  },
}

enum Mode {
  Headless = 0,
  ManualPower = 1,
  ManualSlope = 2,
  WarmUp = 4,
  RollDown = 5,
}

enum Status {
  NoneOrOkay = 0,
  InProcess = 4,
  TestPass = 5,
  TestFail = 6,
}

/** Steps of a calibration that the trainer reports: the first four bytes of its messages, read as one number. */
const warmUpStatus = 0x10000001
const warmUpFinished = 0x10050001
const rollDownResult = 0x10090001

const messageLength = 10
/** A fixed number that the trainer expects in each command for a slope, before the slope itself. */
const slopeBase = 6000
/** Pause in milliseconds that the trainer needs between two changes of its mode. */
const pauseMs = 2000
/** Longest duration of a calibration in milliseconds. Some trainers send nothing before its result. */
const rollDownWithinMs = 300_000

const message = (mode: Mode, ...parameters: readonly number[]) => {
  const bytes = [0, 0x10, mode, ...parameters]
  return [...bytes, ...Array<number>(messageLength - bytes.length).fill(0)]
}

class CycleOpsController {
  /** The trainer's mode during a calibration. */
  #mode = Mode.Headless
  #rollDown = () => {}

  constructor(
    private readonly write: (bytes: readonly number[]) => Promise<void>,
    private readonly calibration: CalibrationRun,
  ) {}

  async apply(command: TrainerModeCommand) {
    if (command.Mode === TrainerMode.Erg) await this.write(message(Mode.ManualPower, ...wattsToBytes(command.Power)))
    if (command.Mode === TrainerMode.Standard)
      await this.write(message(Mode.ManualSlope, ...toLittleEndianBytes(slopeBase, 2), ...toLittleEndianBytes(10 * command.Level, 2)))
  }

  /**
   * Starts a calibration of the trainer, which needs a special mode. The trainer leaves it when the calibration ends,
   * for whatever reason.
   */
  async startCalibration(device: BehaviorDevice, needsWarmUp: boolean) {
    const { calibration } = this
    if (calibration.isUnderway) return
    let stopWaiting = () => {}
    this.#rollDown = () => {
      this.#enter(Mode.RollDown)
      calibration.ready()
      stopWaiting = device.clock.after(rollDownWithinMs, () => calibration.finish({ successful: false }))
    }
    const begin = () => {
      stopWaiting = device.clock.after(pauseMs, needsWarmUp ? () => this.#enter(Mode.WarmUp) : this.#rollDown)
      return this.write(message(Mode.Headless))
    }
    await calibration.start(device, begin, () => {
      stopWaiting()
      this.#enter(Mode.Headless)
    })
  }

  onValue(bytes: Uint8Array, now: number) {
    if (bytes.length !== messageLength || this.#mode === Mode.Headless) return
    const { calibration } = this
    const kind = readLittleEndian(bytes.subarray(0, 4))
    calibration.answered()
    if (this.#mode === Mode.WarmUp) {
      if (kind === warmUpStatus && bytes[4] === Status.InProcess) calibration.ready()
      if (kind === warmUpFinished && bytes[4] === Status.NoneOrOkay) this.#rollDown()
    } else if (kind === rollDownResult) {
      const time = readLittleEndian(bytes.subarray(4, 6)) / 1000
      if (bytes[9] === Status.TestPass) calibration.finish({ successful: true, data: { time, timestamp: now } })
      if (bytes[9] === Status.TestFail) calibration.finish({ successful: false })
    }
  }

  /**
   * Sets the trainer's mode during a calibration without waiting for the result. A trainer that doesn't accept it sends
   * nothing more, and the calibration times out.
   */
  #enter(mode: Mode) {
    this.#mode = mode
    this.write(message(mode)).catch(() => {})
  }
}
