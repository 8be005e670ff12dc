import { computedStruct, makeAutoObservable, observableRef, reaction, runInAction, when } from 'mobx'
import { DisposerBag } from '../../core/disposer-bag'
import { describeErrorMessage } from '../../core/logging/errors'
import type { TaggedLogger } from '../../core/logging/tagged-logger'
import { type SensorType, TrainerMode } from '../../enums/devices'
import type { NativeSnapshot, NativeTrainerMode } from '../transports/native/protocol'
import type { SnapshotSource } from '../transports/native/snapshot-device'
import type { BehaviorDevice, CalibrationResult, DeviceBehavior } from './behavior'
import { formatDeviceInformation } from './ble/behavior'
import { answerWithinMs } from './calibration-run'
import { nativeSensorType } from './native-sensor-type'
import type { TestMode, TrainerModeRequest } from './trainer-modes'

const trainerModes = new Map<string, TrainerMode>([
  ['erg', TrainerMode.Erg],
  ['resistance', TrainerMode.Resistance],
  ['standard', TrainerMode.Standard],
] satisfies [NativeTrainerMode, TrainerMode][])

/**
 * A device whose protocol is implemented by the native session program, a separate program. It regularly sends a
 * snapshot with all values of the device.
 */
export class NativeSnapshotBehavior implements DeviceBehavior {
  readonly name = 'NativeSnapshotBehavior'
  device: BehaviorDevice | null = null
  /** True when the device hasn't answered the last request for a calibration. The native session program itself would wait forever. */
  isMute = false
  #stopLogging = () => {}
  #waiting = new DisposerBag()

  constructor(
    private readonly source: SnapshotSource,
    private readonly logger: TaggedLogger,
  ) {
    // Compare the contents of these properties, not their identity, as each snapshot of a device is a new object even if nothing has
    // changed.
    makeAutoObservable<this, 'source' | 'logger'>(this, {
      name: false,
      source: false,
      logger: false,
      device: observableRef,
      rrStream: computedStruct,
      controllerInput: computedStruct,
      supportedTrainerModes: computedStruct,
      defaultTestMode: computedStruct,
      zeroCalibrationResult: computedStruct,
      spindownCalibrationResult: computedStruct,
    })
  }

  init(device: BehaviorDevice) {
    this.dispose()
    this.device = device
    this.#stopLogging = reaction(
      () => this.identityLogLine,
      (line) => line && this.logger.log(line),
      { fireImmediately: true },
    )
  }

  dispose() {
    this.#stopLogging()
    this.#waiting.dispose()
  }

  get sensorType(): SensorType {
    return nativeSensorType(this.#snapshot?.sensorType)
  }

  get power() {
    return this.#measured('power')
  }

  get cadence() {
    return this.#measured('cadence')
  }

  get speed() {
    return this.#measured('speed')
  }

  get heartRate() {
    return this.#measured('heartRate')
  }

  get rrStream() {
    const { rrTotal: total = 0, rrRecent: recent, rrEpoch: epoch } = this.#snapshot ?? {}
    return total > 0 && recent && epoch !== undefined ? { total, recent, epoch } : null
  }

  get batteryLevel() {
    return this.#snapshot?.batteryLevel
  }

  get isController() {
    return this.#snapshot?.sensorType === 'controller'
  }

  get controllerInput() {
    return this.#snapshot?.controllerInput ?? null
  }

  get supportsPower() {
    return this.#snapshot?.supportsPower ?? false
  }

  get supportsCadence() {
    return this.#snapshot?.supportsCadence ?? false
  }

  get supportsSpeed() {
    return this.#snapshot?.supportsSpeed ?? false
  }

  get supportsHeartRate() {
    return this.#snapshot?.supportsHeartRate ?? false
  }

  get requiresWheelCircumference() {
    return this.#snapshot?.requiresWheelCircumference ?? false
  }

  get requiresRiderWeight() {
    return this.#snapshot?.requiresRiderWeight ?? false
  }

  get isTrainer() {
    return this.#snapshot?.isTrainer ?? false
  }

  get supportsTilt() {
    return this.#snapshot?.supportsTilt ?? false
  }

  get supportedTrainerModes(): TrainerMode[] {
    return (this.#snapshot?.supportedTrainerModes ?? []).flatMap((text) => trainerModes.get(text) ?? [])
  }

  get defaultTestMode(): TestMode | null {
    const { mode, scale, level } = this.#snapshot?.defaultTestMode ?? {}
    if (mode === 'erg') return { Mode: TrainerMode.Erg }
    if (mode === 'resistance') return { Mode: TrainerMode.Resistance, Scale: scale }
    return mode === 'standard' ? { Mode: TrainerMode.Standard, Level: level } : null
  }

  get defaultErgPower() {
    return this.#snapshot?.defaultErgPower
  }

  get trainerTimeOffset() {
    return this.#snapshot?.trainerTimeOffset
  }

  get trainerUpTimeOffset() {
    return this.#snapshot?.trainerUpTimeOffset ?? this.trainerTimeOffset
  }

  get trainerDownTimeOffset() {
    return this.#snapshot?.trainerDownTimeOffset ?? this.trainerTimeOffset
  }

  get supportsAutoCalibration() {
    return this.#snapshot?.supportsAutoCalibration ?? false
  }

  get supportsZeroCalibration() {
    return this.#snapshot?.supportsZeroCalibration ?? false
  }

  get supportsSpindownCalibration() {
    return this.#snapshot?.supportsSpindownCalibration ?? false
  }

  get isCalibrating() {
    return this.#canCalibrate && (this.#snapshot?.isCalibrating ?? false)
  }

  get isCalibrationReady() {
    return this.#canCalibrate && (this.#snapshot?.isCalibrationReady ?? false)
  }

  get zeroCalibrationResult(): CalibrationResult | undefined {
    return this.isMute && this.supportsZeroCalibration ? { successful: false } : this.#snapshot?.zeroCalibrationResult
  }

  get spindownCalibrationResult(): CalibrationResult | undefined {
    return this.isMute && this.supportsSpindownCalibration ? { successful: false } : this.#snapshot?.spindownCalibrationResult
  }

  get spindownCalibrationReadySpeed() {
    return this.#snapshot?.spindownCalibrationReadySpeed
  }

  /** A line about a Bluetooth device for the log. Undefined for ANT+ devices, whose maker and model are logged elsewhere. */
  get identityLogLine() {
    const { device } = this
    return device?.isConnected && this.#snapshot?.networkType === 'bluetooth' ? formatDeviceInformation({ name: device.name }) : undefined
  }

  async setTrainerMode({ mode, targetWatts, scale, level }: TrainerModeRequest) {
    if (mode === TrainerMode.Erg) await this.#steer('erg', targetWatts)
    if (mode === TrainerMode.Resistance) await this.#steer('resistance', scale)
    if (mode === TrainerMode.Standard) await this.#steer('standard', level)
  }

  async setTargetTilt(percent: number) {
    await this.source.module.setTargetTilt(this.source.deviceIdentifier, percent)
  }

  async requestCalibration() {
    this.isMute = false
    this.#waiting.dispose()
    const waiting = new DisposerBag()
    this.#waiting = waiting
    waiting.add(
      this.device!.clock.after(answerWithinMs, () => this.#giveUp()),
      when(
        () => this.isCalibrationReady,
        () => waiting.dispose(),
      ),
    )
    await this.source.module.requestCalibration(this.source.deviceIdentifier)
  }

  async cancelCalibration() {
    await this.source.module.cancelCalibration(this.source.deviceIdentifier)
  }

  get #snapshot(): NativeSnapshot | null {
    return this.source.snapshot
  }

  /**
   * False when the device doesn't answer or sends no values. Its calibration must then count as ended, as no trainer
   * gets a target during one.
   */
  get #canCalibrate(): boolean {
    return !this.source.isSnapshotStale && !this.isMute
  }

  #giveUp() {
    this.#waiting.dispose()
    if (!this.isCalibrating) return
    runInAction(() => (this.isMute = true))
    this.cancelCalibration().catch((error) =>
      this.logger.log(`The calibration of ${this.device?.name} was not cancelled: ${describeErrorMessage(error)}`),
    )
  }

  /** Returns a value that the device has measured, or null if its last snapshot is too old. */
  #measured(value: 'power' | 'cadence' | 'speed' | 'heartRate'): number | null {
    return this.source.isSnapshotStale ? null : (this.#snapshot?.[value] ?? null)
  }

  async #steer(mode: NativeTrainerMode, value: number | undefined) {
    if (value !== undefined) await this.source.module.setTrainerMode(this.source.deviceIdentifier, mode, value)
  }
}
