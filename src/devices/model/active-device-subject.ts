import { reaction } from 'mobx'
import { ObservableValue } from '../../core/observable-value'
import type { ActiveDeviceSelector } from './active-device-selector'
import type { PowerSourceInfo, RideSensorData } from './ride-sensor-data'
import type { RrIntervalHub } from './rr-interval-hub'

/** What the devices in use measure at one moment. Null is what nothing measures. */
export interface DeviceState {
  readonly cadence: number | null
  /** In watts, measured or estimated. */
  readonly instantaneousPower: number | null
  /** For screens, which smooth it themselves. */
  readonly smoothedPower: number | null
  readonly heartRate: number | null
  /** In km/h. */
  readonly speed: number | null
  readonly isPowerAvailable: boolean
  /** It can be told whether the rider pedals. */
  readonly isPedalingAvailable: boolean
  readonly powerSource: PowerSourceInfo | null
}

/** Tells the player each new reading, also one that equals the last. */
export class ActiveDeviceSubject {
  readonly #state = new ObservableValue<DeviceState>({
    cadence: null,
    instantaneousPower: null,
    smoothedPower: null,
    heartRate: null,
    speed: null,
    isPowerAvailable: false,
    isPedalingAvailable: false,
    powerSource: null,
  })
  readonly dispose: () => void

  constructor(
    private readonly selector: Pick<ActiveDeviceSelector, 'cadenceTick' | 'speedTick' | 'powerTick' | 'rrIntervals'>,
    data: RideSensorData,
  ) {
    this.dispose = reaction(
      () => {
        // Followed for readings that repeat.
        void [selector.cadenceTick, selector.speedTick, selector.powerTick]
        return {
          cadence: data.cadence,
          instantaneousPower: data.power,
          smoothedPower: null,
          heartRate: data.heartRate,
          speed: data.speed,
          isPowerAvailable: data.hasPower,
          isPedalingAvailable: data.hasPower || data.hasCadence,
          powerSource: data.powerSource,
        }
      },
      (state) => this.#state.emit(state),
      { fireImmediately: true },
    )
  }

  get rrIntervals(): RrIntervalHub {
    return this.selector.rrIntervals
  }

  getDeviceState(): DeviceState {
    return this.#state.value
  }

  /** The listener hears the present state at once. Answers a function that ends the subscription. */
  subscribeToDeviceState(listener: (state: DeviceState) => void): () => void {
    return this.#state.subscribe(listener)
  }
}
