import { compareShallow, makeObservable, observableRef, reaction, runInAction } from 'mobx'
import type { Clock } from '../../core/clock'
import type { TaggedLogger } from '../../core/logging/tagged-logger'
import { mean } from '../../domain/helpers/numbers'
import {
  ActiveMetricTracker,
  CadenceSourceStrategy,
  HeartRateSourceStrategy,
  PowerSourceStrategy,
  SpeedSourceStrategy,
} from './active-metric-tracker'
import type { DeviceViewModel } from './device-view-model'
import { RrIntervalHub } from './rr-interval-hub'

const speedsHeld = 11
const speedHoldsForMs = 2500
const sensorsSpeakEveryMs = 1000
const spikesFrom = 10

/** Chooses which of the connected devices provide heart rate, cadence, speed and power. All properties are observable. */
export class ActiveDeviceSelector {
  readonly heartRateTracker = new ActiveMetricTracker(HeartRateSourceStrategy)
  readonly cadenceTracker = new ActiveMetricTracker(CadenceSourceStrategy)
  readonly speedTracker = new ActiveMetricTracker(SpeedSourceStrategy)
  readonly powerTracker = new ActiveMetricTracker(PowerSourceStrategy)
  readonly rrIntervals = new RrIntervalHub(() => this.heartRateDevice)
  /** Objects that track the values of devices. Each new device is passed to all of them. */
  readonly deviceDiscoveryActions = [this.cadenceTracker, this.heartRateTracker, this.powerTracker, this.speedTracker, this.rrIntervals]
  /** The rider's speed in km/h, without the jumps that occur when a sensor has counted a wheel turn too many. */
  smoothedSpeed: number | null = null
  #speeds: readonly number[] = []
  #lastSpeedAt = 0
  #cancelRepeat = () => {}

  constructor(
    private readonly log: TaggedLogger,
    private readonly clock: Clock,
  ) {
    makeObservable(this, { smoothedSpeed: observableRef })
    reaction(
      // Observe whether there is a speed, too: a device that loses its connection has none any more, but sends no reading that would say
      // so.
      () => [this.speedTick, this.speed === null] as const,
      () => this.#followSpeed(),
      { equals: compareShallow },
    )
    this.#logChanges('heart rate', this.heartRateTracker)
    this.#logChanges('cadence', this.cadenceTracker)
    this.#logChanges('speed', this.speedTracker, () => ` and a smoothed value of ${this.smoothedSpeed}`)
    this.#logChanges('power', this.powerTracker)
  }

  get heartRate(): number | null {
    return this.heartRateTracker.activeValue
  }

  get heartRateDevice(): DeviceViewModel | null {
    return this.heartRateTracker.activeDevice
  }

  get heartRateTick(): number {
    return this.heartRateTracker.activeValueTick
  }

  get cadence(): number | null {
    return this.cadenceTracker.activeValue
  }

  get hasCadence(): boolean {
    return this.cadence !== null
  }

  get cadenceDevice(): DeviceViewModel | null {
    return this.cadenceTracker.activeDevice
  }

  get cadenceTick(): number {
    return this.cadenceTracker.activeValueTick
  }

  /** Speed in km/h, as the device reports it, without smoothing. */
  get speed(): number | null {
    return this.speedTracker.activeValue
  }

  get speedDevice(): DeviceViewModel | null {
    return this.speedTracker.activeDevice
  }

  get speedTick(): number {
    return this.speedTracker.activeValueTick
  }

  get power(): number | null {
    return this.powerTracker.activeValue
  }

  get hasPower(): boolean {
    return this.power !== null
  }

  get powerDevice(): DeviceViewModel | null {
    return this.powerTracker.activeDevice
  }

  get powerTick(): number {
    return this.powerTracker.activeValueTick
  }

  /**
   * Updates `smoothedSpeed`, an average in which sudden jumps are capped. Some devices report a speed only when it
   * changes, so a capped one is repeated until the average reaches it.
   */
  #followSpeed() {
    const { speed } = this
    const smoothed = speed === null ? null : this.#smooth(speed)
    runInAction(() => (this.smoothedSpeed = smoothed))
    this.#cancelRepeat()
    if (smoothed !== speed) this.#cancelRepeat = this.clock.after(sensorsSpeakEveryMs, () => this.#followSpeed())
  }

  #smooth(speed: number): number {
    const now = this.clock.now()
    const isFresh = now - this.#lastSpeedAt < speedHoldsForMs
    this.#lastSpeedAt = now
    this.#speeds = isFresh ? [...this.#speeds, speed].slice(-speedsHeld) : [speed]
    if (speed < spikesFrom) return speed
    const usual = Math.round(mean(this.#speeds) * 10) / 10
    return speed > 1.1 * usual ? usual : speed
  }

  #logChanges(label: string, tracker: ActiveMetricTracker, more = () => '') {
    reaction(
      () => tracker.activeDevice,
      (device) =>
        this.log.logWithoutIndexing(
          device
            ? `Active ${label} device now '${device.name}'(${device.id}) with current value of ${tracker.activeValue}${more()}.`
            : `Active ${label} device was cleared.`,
        ),
    )
  }
}
