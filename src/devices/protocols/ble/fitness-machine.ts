import { computed, makeObservable, observableRef, reaction, runInAction } from 'mobx'
import type { TaggedLogger } from '../../../core/logging/tagged-logger'
import { SensorType, TrainerMode } from '../../../enums/devices'
import type { BehaviorDevice } from '../behavior'
import { toLittleEndianBytes } from '../bytes'
import {
  defaultSpindownReadySpeed,
  FtmsControlPointCodes,
  FtmsStatusCodes,
  isControlResponse,
  isSpindownResponse,
} from '../gatt/fitness-machine'
import type { DecodedRecord } from '../gatt/layout'
import type { TestMode, TrainerModeRequest } from '../trainer-modes'
import { advertises, behaviorFactory } from './behavior'
import { CalibratedBehavior } from './calibrated-behavior'

const { OpCode, SpinDownControl } = FtmsControlPointCodes
const { SpinDownStatus } = FtmsStatusCodes
const askForControlEveryMs = 2000
/** Trainers that don't tell the range of their resistance take percent. */
const usualMaximumResistance = 100
/** In km/h. A spin-down from a lower speed would measure nothing. */
const tooSlowForSpindown = 16

interface Caller {
  taken(): void
  failed(error: Error): void
}

/** A trainer that speaks the standard language. It obeys one application at a time, which has to ask for control first. */
export class FitnessMachineBLEBehavior extends CalibratedBehavior {
  readonly supportsPower = true
  readonly supportsCadence = true
  readonly supportsSpeed = true
  readonly defaultErgPower = 50
  readonly defaultTestMode: TestMode = { Mode: TrainerMode.Resistance }
  readonly trainerTimeOffset = 1
  power: number | null = null
  cadence: number | null = null
  speed: number | null = null
  heartRate: number | null = null
  spindownCalibrationReadySpeed = defaultSpindownReadySpeed
  #hasControl = false
  /** The newest target waits for control; whoever has given one waits with it. */
  #waiting: { request: TrainerModeRequest; callers: Caller[] } | null = null
  #lastRequest: TrainerModeRequest | null = null
  #cancelAsking: (() => void) | null = null

  constructor(logger: TaggedLogger) {
    super(logger)
    makeObservable(this, {
      power: observableRef,
      cadence: observableRef,
      speed: observableRef,
      heartRate: observableRef,
      spindownCalibrationReadySpeed: observableRef,
      supportedTrainerModes: computed,
    })
  }

  override init(device: BehaviorDevice) {
    super.init(device)
    const follow = (read: () => DecodedRecord | undefined, take: (record: DecodedRecord) => void) =>
      // What it said before is over: it may have given control to an earlier connection.
      reaction(read, (record) => record && take(record))
    this.disposers.add(
      follow(
        () => this.record('FitnessMachine', 'FitnessMachineIndoorBikeData'),
        (data) => this.#measured(data),
      ),
      follow(
        () => this.record('FitnessMachine', 'FitnessMachineControlPoint'),
        ({ response }) => this.#answered(response),
      ),
      follow(
        () => this.record('FitnessMachine', 'FitnessMachineStatus'),
        (status) => this.#statusChanged(status),
      ),
      reaction(
        () => device.isConnected && this.characteristic('FitnessMachine', 'FitnessMachineControlPoint') !== undefined,
        (isReachable) => (isReachable ? this.#askForControl() : this.#forgetControl()),
        { fireImmediately: true },
      ),
      () => this.#forgetControl(),
    )
  }

  get sensorType() {
    return this.isTrainer ? SensorType.Trainer : SensorType.Power
  }

  get isTrainer() {
    return this.supportedTrainerModes.length > 0
  }

  /** Until it has told what it can do, it's taken for a whole trainer. */
  get supportedTrainerModes(): readonly TrainerMode[] {
    const { powerTargetSettingSupported: power = true, resistanceTargetSettingSupported: resistance = true } = this.#features ?? {}
    return [...(power ? [TrainerMode.Erg] : []), ...(resistance ? [TrainerMode.Resistance] : [])]
  }

  get supportsHeartRate() {
    return this.#features?.heartRateMeasurementSupported === true || this.heartRate !== null
  }

  get trainerUpTimeOffset() {
    return this.trainerTimeLeads.up
  }

  get trainerDownTimeOffset() {
    return this.trainerTimeLeads.down
  }

  get supportsSpindownCalibration() {
    return this.#features?.spinDownControlSupported === true
  }

  get spindownCalibrationResult() {
    return this.calibration.result
  }

  /** Without control the trainer gets the target as soon as it gives that. A newer target takes the place of one that waits. */
  async setTrainerMode(request: TrainerModeRequest) {
    this.logger.log(`Setting trainer mode. haveControl: ${this.#hasControl}, trainerMode: ${JSON.stringify(request)}`)
    // A wrong target is its sender's mistake, and isn't kept.
    if (!this.#commandFor(request)) return
    if (this.#hasControl) return this.#command(request)
    if (!this.device?.isConnected) throw new Error(`${this.device?.name} isn't connected`)
    const callers = this.#waiting?.callers ?? []
    this.#waiting = { request, callers }
    if (!this.#cancelAsking) this.#askForControl()
    await new Promise<void>((taken, failed) => callers.push({ taken, failed }))
  }

  forgetTarget() {
    this.#forgetTarget('was told something else')
  }

  async requestCalibration() {
    await this.calibration.start(this.device!, () => this.#write(OpCode.SpinDownControl, SpinDownControl.Start))
  }

  override async cancelCalibration() {
    // First, because the next target follows as soon as the calibration has ended.
    const ignored = this.isCalibrating ? this.#write(OpCode.SpinDownControl, SpinDownControl.Ignore) : undefined
    await super.cancelCalibration()
    await ignored
  }

  get #features() {
    return this.record('FitnessMachine', 'FitnessMachineFeature')
  }

  /** What a message leaves out keeps its last value. */
  #measured({ instantaneousPower, instantaneousSpeed, instantaneousCadence, heartRate }: DecodedRecord) {
    runInAction(() => {
      this.power = instantaneousPower ?? this.power
      if (instantaneousSpeed !== undefined) this.speed = instantaneousSpeed / 100
      if (instantaneousCadence !== undefined) this.cadence = instantaneousCadence / 2
      this.heartRate = heartRate ?? this.heartRate
    })
  }

  #answered(response: DecodedRecord | undefined) {
    // Not every trainer tells when it has begun to obey somebody else.
    if (response?.hasLostControl && this.#hasControl) {
      if (this.#lastRequest) this.#waiting = { request: this.#lastRequest, callers: [] }
      this.#loseControl()
    }
    // A calibration without control: the rider's next try should find it.
    else if (response?.hasLostControl && !this.#cancelAsking) this.#askForControl()
    if (isControlResponse(response)) {
      this.#hasControl = response!.haveControl
      if (this.#hasControl) this.#sendWaiting()
    }
    if (!isSpindownResponse(response) || !this.isCalibrating) return
    const { spindownRequestSuccessful, lowSpeed, highSpeed } = response!
    if (!spindownRequestSuccessful) return this.calibration.finish({ successful: false })
    runInAction(() => {
      this.spindownCalibrationReadySpeed = (lowSpeed > tooSlowForSpindown ? lowSpeed : highSpeed) || this.spindownCalibrationReadySpeed
      this.calibration.ready()
    })
    this.logger.log(`FTMS spindown request successful. ReadySpeed: ${this.spindownCalibrationReadySpeed}`)
  }

  #statusChanged(status: DecodedRecord) {
    this.logger.log(`FTMS status changed ${JSON.stringify(status)}`)
    if (status.key === FtmsStatusCodes.OpCode.ControlPermissionLost && this.#hasControl) this.#loseControl()
    const { timestamp, spindown } = status
    if (spindown?.status === SpinDownStatus.Success) this.calibration.finish({ successful: true, data: { timestamp, time: spindown.time } })
    if (spindown?.status === SpinDownStatus.Error) this.calibration.finish({ successful: false })
  }

  #loseControl() {
    this.logger.log('Lost control.')
    this.#hasControl = false
    this.#askForControl()
  }

  #askForControl() {
    this.logger.log('Requesting control.')
    const ask = () => {
      this.#cancelAsking?.()
      this.#cancelAsking = this.device!.clock.after(askForControlEveryMs, () => {
        this.#cancelAsking = null
        this.#write(OpCode.RequestControl).catch(() => {})
        // Somebody else may have it, or the question was lost.
        if (this.#waiting) ask()
      })
    }
    ask()
  }

  #sendWaiting() {
    this.#cancelAsking?.()
    this.#cancelAsking = null
    // Whoever had control meanwhile has left a target of its own.
    const request = this.#waiting?.request ?? this.#lastRequest
    const callers = this.#waiting?.callers ?? []
    this.#waiting = null
    if (!request) return
    this.#command(request).then(
      () => callers.forEach(({ taken }) => taken()),
      (error) => callers.forEach(({ failed }) => failed(error)),
    )
  }

  #forgetControl() {
    this.#hasControl = false
    this.#cancelAsking?.()
    this.#cancelAsking = null
    this.#forgetTarget('was disconnected')
  }

  #forgetTarget(reason: string) {
    this.#lastRequest = null
    const callers = this.#waiting?.callers ?? []
    this.#waiting = null
    for (const { failed } of callers) failed(new Error(`${this.device?.name} ${reason} before it gave control`))
  }

  async #command(request: TrainerModeRequest) {
    this.#lastRequest = request
    await this.#write(...this.#commandFor(request)!)
  }

  /** Nothing for modes that these trainers don't have. */
  #commandFor({ mode, targetWatts, scale }: TrainerModeRequest): [code: number, ...parameter: number[]] | undefined {
    if (mode === TrainerMode.Erg && targetWatts !== undefined) {
      if (targetWatts > 0xffff) throw new Error("Can't set target watts above 65535")
      return [OpCode.SetLoad, ...toLittleEndianBytes(this.#withinRange(targetWatts), 2)]
    }
    if (mode === TrainerMode.Resistance && scale !== undefined) {
      if (!(scale >= 0 && scale <= 1)) throw new Error('Resistance scale must be in the range [0, 1]')
      const maximum = this.record('FitnessMachine', 'FitnessMachineResistanceRange')?.maximum || usualMaximumResistance
      return [OpCode.SetResistance, ...toLittleEndianBytes(Math.floor(maximum * scale), 2)]
    }
    return undefined
  }

  /** A target outside its range is refused by a trainer, which then stays at the old one. */
  #withinRange(watts: number) {
    const { minimum = 0, maximum = 0 } = this.record('FitnessMachine', 'FitnessMachinePowerRange') ?? {}
    return maximum > minimum ? Math.min(Math.max(watts, minimum), maximum) : watts
  }

  #write(...bytes: number[]) {
    return this.write('FitnessMachine', 'FitnessMachineControlPoint', bytes)
  }
}

/** One kind of these trainers has a language of its own, which can do more. */
export const fitnessMachineBehaviorFactory = behaviorFactory(
  'FitnessMachineBLEBehavior',
  FitnessMachineBLEBehavior,
  (peripheral) => advertises(peripheral, 'FitnessMachine') && !/hammer/i.test(peripheral.advertisingName ?? ''),
)
