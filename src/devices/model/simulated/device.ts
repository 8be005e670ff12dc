/*
 * Imitates a Bluetooth trainer or sensor without hardware. `SimulatedBleDevice` holds the settings
 * and plays the connection, with a delay for each change of state. `SimulatedBehavior` reads both
 * once a second and publishes the values while the device is connected. A target in Erg mode takes
 * the same way: it is written into the settings as the power to report and shows up with the next
 * report. Timers come from the device's clock, so tests can control them.
 */
import { action, makeObservable, observable, observableRef, runInAction } from 'mobx'
import type { Clock } from '../../../core/clock'
import { AutoZeroStatus, SensorType, TrainerMode } from '../../../enums/devices'
import { WorkoutRecordMlClassificationType as Outcome } from '../../../enums/progression'
import type { CalibrationResult, DeviceBehavior } from '../../protocols/behavior'
import type { TrainerModeRequest } from '../../protocols/trainer-modes'
import { ConnectionState } from '../../states'
import { GattPeripheral } from '../../transports/gatt-peripheral'
import type { SimulatedDeviceConfig } from './config'

const { Connected, Connecting, Disconnected, Disconnecting } = ConnectionState

const linkMs = 1000
const reportEveryMs = 1000
const calibrationMs = 2000

/** The share of a target's power that the simulated rider reaches, by the workout result that the settings ask for. 1 for all others. */
const shareOfTarget: Partial<Record<Outcome, number>> = { [Outcome.SuperPass]: 1.1, [Outcome.Struggle]: 0.91, [Outcome.Fail]: 0.8 }

type Metric = 'power' | 'heartRate' | 'speed' | 'cadence'

/** A simulated trainer or sensor that reports the values from its settings. */
export class SimulatedBleDevice extends GattPeripheral {
  /**
   * Does nothing until the first change of the connection, so that it can be called without a
   * check.
   */
  #cancelLink = () => {}

  constructor(
    public config: SimulatedDeviceConfig,
    readonly clock: Clock,
  ) {
    super(config.id)
    this.advertisingName = config.name
    this.rssi = -50
    // Only the reference to `config` is observed. Settings must therefore be replaced as a whole
    // through `loadConfig`, as a change inside the object would go unnoticed.
    makeObservable(this, { config: observableRef, loadConfig: action, setIsDiscovered: action })
  }

  /** True when the simulated device is switched on. */
  get isDiscovered(): boolean {
    return this.config.discovered
  }

  get isLost(): boolean {
    return !this.isDiscovered
  }

  /** Applies changed settings of the simulated device. It reports the new values within a second. */
  loadConfig(config: SimulatedDeviceConfig) {
    this.config = config
    this.advertisingName = config.name
  }

  setIsDiscovered(isDiscovered: boolean) {
    this.loadConfig({ ...this.config, discovered: isDiscovered })
    if (isDiscovered) return
    // Without this, a connection attempt still under way would end in `Connected` after the device
    // was switched off. Switching off skips the usual delay.
    this.#cancelLink()
    this.setConnectionState(Disconnected)
  }

  /**
   * The promise resolves before the connection is up; callers have to watch the connection state.
   * A call during `Disconnecting` turns the device round to connect again.
   */
  async connectAndObserve() {
    if (this.connectionState !== Connected && this.connectionState !== Connecting) this.#change(Connecting, Connected)
  }

  async disconnect() {
    if (this.connectionState !== Disconnected) this.#change(Disconnecting, Disconnected)
  }

  /**
   * Keeps at most one change pending. If `disconnect` is called 400 ms after connecting began,
   * `Connected` never comes and `Disconnected` follows at 1400 ms.
   */
  #change(meanwhile: ConnectionState, then: ConnectionState) {
    this.#cancelLink()
    this.setConnectionState(meanwhile)
    this.#cancelLink = this.clock.after(linkMs, () => this.setConnectionState(then))
  }
}

/** Reports the values from the settings each second while the simulated device is connected. */
export class SimulatedBehavior implements DeviceBehavior {
  readonly name = 'Simulated'
  isCalibrating = false
  zeroCalibrationResult: CalibrationResult | null = null
  /**
   * The values of the last report, replaced as a whole each second. Empty before the first report
   * and while not connected, so the getters below then return undefined for a supported metric.
   */
  private reported: Partial<Record<Metric, number | null>> = {}
  #cancelReport = () => {}
  #cancelCalibration = () => {}

  constructor(private readonly device: SimulatedBleDevice) {
    makeObservable<this, 'reported'>(this, { isCalibrating: observable, zeroCalibrationResult: observableRef, reported: observableRef })
  }

  /**
   * Each report calls `init` again to plan the next one, so `#cancelReport` belongs to the pending
   * timer. Call it once from outside: a second call would start another chain, and `dispose` could
   * stop only one of them.
   */
  init() {
    this.#cancelReport = this.device.clock.after(reportEveryMs, () => {
      const { connectionState, config } = this.device
      const { powerToReport: power, heartRateToReport: heartRate, speedToReport: speed, cadenceToReport: cadence } = config
      runInAction(() => (this.reported = connectionState === Connected ? { power, heartRate, speed, cadence } : {}))
      this.init()
    })
  }

  dispose() {
    this.#cancelReport()
    this.#cancelCalibration()
  }

  get sensorType() {
    return this.device.config.sensorType
  }

  get isTrainer() {
    return this.sensorType === SensorType.Trainer
  }

  get supportsPower() {
    return this.device.config.supportsPower
  }

  get supportsHeartRate() {
    return this.device.config.supportsHeartRate
  }

  get supportsSpeed() {
    return this.device.config.supportsSpeed
  }

  get supportsCadence() {
    return this.device.config.supportsCadence
  }

  get supportsZeroCalibration() {
    return this.device.config.supportsZeroCalibration
  }

  get supportedTrainerModes() {
    return this.device.config.supportedTrainerModes
  }

  /**
   * Support is read from the current settings, the value from the last report. A metric that is
   * switched off thus becomes null at once, while a changed value waits for the next report.
   */
  get power() {
    return this.supportsPower ? this.reported.power : null
  }

  get heartRate() {
    return this.supportsHeartRate ? this.reported.heartRate : null
  }

  get speed() {
    return this.supportsSpeed ? this.reported.speed : null
  }

  get cadence() {
    return this.supportsCadence ? this.reported.cadence : null
  }

  async setTrainerMode(request: TrainerModeRequest) {
    const { config } = this.device
    const { mode, targetWatts = 0 } = request
    // Other modes, and devices that don't follow targets, keep the power they reported before.
    if (mode !== TrainerMode.Erg || !config.useErgFollow) return
    // A target of 200 W becomes 182 W with `Struggle` (0.91), and stays 200 W for a classification
    // without a share.
    this.device.loadConfig({ ...config, powerToReport: targetWatts * (shareOfTarget[config.classification] ?? 1) })
  }

  async requestCalibration() {
    // A repeated request starts the two seconds anew, so that only one result arrives.
    this.#cancelCalibration()
    runInAction(() => (this.isCalibrating = true))
    // Ends the calibration and sets the result in one action, so observers never see one without
    // the other. Success is read from the settings at this moment, not when the calibration was
    // requested.
    const end = action(() => {
      this.isCalibrating = false
      const data = { offset: -100, timestamp: this.device.clock.now(), autoZeroStatus: AutoZeroStatus.NotSupported }
      this.zeroCalibrationResult = { successful: this.device.config.zeroCalibrationReportSuccess, data }
    })
    this.#cancelCalibration = this.device.clock.after(calibrationMs, end)
  }

  /**
   * Leaves `zeroCalibrationResult` as it was, so an earlier result stays visible.
   */
  async cancelCalibration() {
    this.#cancelCalibration()
    runInAction(() => (this.isCalibrating = false))
  }
}
