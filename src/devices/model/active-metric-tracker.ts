import { compareShallow, computed, makeObservable, observableRef, reaction, runInAction } from 'mobx'
import { SensorType } from '../../enums/devices'
import type { DeviceViewModel } from './device-view-model'

/**
 * Decides which device provides a metric, such as the heart rate: the one whose value has the highest priority, and
 * among equal ones the device with the highest priority.
 */
export interface MetricSourceStrategy {
  getDeviceValue(device: DeviceViewModel): number | null
  /** Returns the number of the device's readings so far. It rises with each reading, also if the value stays the same. */
  getDeviceValueTick(device: DeviceViewModel): number
  getDevicePriority(device: DeviceViewModel): number
  getValuePriority(value: number): number
}

/** Priority of a measured value. Positive values are preferred, as a sensor that sends only zeros may not be in use. */
const positiveFirst = (value: number) => (value > 0 ? 2 : 1)

export const HeartRateSourceStrategy: MetricSourceStrategy = {
  getDeviceValue: (device) => device.heartRate,
  getDeviceValueTick: (device) => device.heartRateTick,
  getDevicePriority({ id, sensorType }) {
    // A watch measures the heart rate with a delay, so it has the lowest priority.
    if (id.startsWith('apple-heart-rate:')) return 0
    return sensorType === SensorType.HeartRate ? 2 : 1
  },
  getValuePriority: positiveFirst,
}

export const CadenceSourceStrategy: MetricSourceStrategy = {
  getDeviceValue: (device) => device.cadence,
  getDeviceValueTick: (device) => device.cadenceTick,
  getDevicePriority: (device) => simplerFirst(device, device.supportsSpeed),
  getValuePriority: positiveFirst,
}

export const SpeedSourceStrategy: MetricSourceStrategy = {
  getDeviceValue: (device) => device.speed,
  getDeviceValueTick: (device) => device.speedTick,
  getDevicePriority: (device) => simplerFirst(device, device.supportsCadence),
  getValuePriority: positiveFirst,
}

export const PowerSourceStrategy: MetricSourceStrategy = {
  getDeviceValue: (device) => device.power,
  getDeviceValueTick: (device) => device.powerTick,
  getDevicePriority: (device) => (device.isTrainer ? 1 : 2),
  // A power meter's 0 W has the same priority as any other power, as a trainer may still report power while its flywheel rolls to a stop.
  getValuePriority: (value) => (value >= 0 ? 2 : 1),
}

function simplerFirst({ isTrainer, supportsPower }: DeviceViewModel, measuresBoth: boolean) {
  if (isTrainer) return 1
  if (supportsPower) return 2
  return measuresBoth ? 3 : 4
}

interface MetricSource {
  readonly device: DeviceViewModel
  readonly devicePriority: number
  readonly value: number
  readonly valuePriority: number
}

/** Tracks which device currently provides a metric, such as the heart rate. */
export class ActiveMetricTracker {
  /**
   * Latest value of each device, in the order in which the devices sent their first value. Of two equally good devices
   * the first one is used.
   */
  lastValuesPerDevice: readonly MetricSource[] = []
  /** Number of readings from the device that is currently used. */
  activeValueTick = 0

  constructor(readonly deviceStrategy: MetricSourceStrategy) {
    makeObservable(this, {
      lastValuesPerDevice: observableRef,
      activeValueTick: observableRef,
      activeDevice: computed,
      activeValue: computed,
    })
  }

  get activeDevice(): DeviceViewModel | null {
    // A device that has just lost its connection has no value any more, but is still in the list.
    return bestDevice(this.lastValuesPerDevice.filter(({ device }) => this.deviceStrategy.getDeviceValue(device) !== null))
  }

  get activeValue(): number | null {
    return this.activeDevice && this.deviceStrategy.getDeviceValue(this.activeDevice)
  }

  canExecute(_device: DeviceViewModel): boolean {
    return true
  }

  /** Tracks the values of a device from its next reading on. The value that it already has is ignored. */
  execute(device: DeviceViewModel) {
    const { getDeviceValue, getDeviceValueTick } = this.deviceStrategy
    let lastTick = getDeviceValueTick(device)
    const stop = reaction(
      () => [getDeviceValueTick(device), getDeviceValue(device)] as const,
      ([tick, value]) => {
        const isReading = tick !== lastTick
        lastTick = tick
        if (value === null) this.forget(device, isReading)
        else this.#take(device, value, isReading)
      },
      { equals: compareShallow },
    )
    device.registerDisposer(() => {
      stop()
      this.forget(device)
    })
  }

  forget(device: DeviceViewModel, isReading = true) {
    const others = this.lastValuesPerDevice.filter((source) => source.device !== device)
    if (others.length === this.lastValuesPerDevice.length) return
    runInAction(() => {
      if (isReading && bestDevice(this.lastValuesPerDevice) === device) this.activeValueTick++
      this.lastValuesPerDevice = others
    })
  }

  #take(device: DeviceViewModel, value: number, isReading: boolean) {
    const { getDevicePriority, getValuePriority } = this.deviceStrategy
    const source = { device, devicePriority: getDevicePriority(device), value, valuePriority: getValuePriority(value) }
    const sources = this.lastValuesPerDevice
    const at = sources.findIndex((known) => known.device === device)
    runInAction(() => {
      this.lastValuesPerDevice = at < 0 ? [...sources, source] : sources.with(at, source)
      if (isReading && this.activeDevice === device) this.activeValueTick++
    })
  }
}

function bestDevice([first, ...others]: readonly MetricSource[]): DeviceViewModel | null {
  return first ? others.reduce((best, source) => (isBetter(source, best) ? source : best), first).device : null
}

const isBetter = (a: MetricSource, b: MetricSource) =>
  a.valuePriority > b.valuePriority || (a.valuePriority === b.valuePriority && a.devicePriority > b.devicePriority)
