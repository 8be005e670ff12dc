import { reaction } from 'mobx'
import { ObservableValue } from '../../core/observable-value'
import type { ActiveDeviceSelector } from './active-device-selector'
import type { PowerSourceInfo, RideSensorData } from './ride-sensor-data'
import type { RrIntervalHub } from './rr-interval-hub'

/** What the connected devices measure at one moment. Null where no device measures the value. */
export interface DeviceState {
  readonly cadence: number | null
  /** Power in watts, measured or estimated. */
  readonly instantaneousPower: number | null
  /** Average of the power. Always null, as screens compute it themselves. */
  readonly smoothedPower: number | null
  readonly heartRate: number | null
  /** Speed in km/h. */
  readonly speed: number | null
  readonly isPowerAvailable: boolean
  /** True when a device measures power or cadence, which shows whether the rider pedals. */
  readonly isPedalingAvailable: boolean
  readonly powerSource: PowerSourceInfo | null
}

/** Passes each new reading of the devices on to the workout player, also one with the same values as the last. */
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
        // Observe the counters of readings, too, so that a new reading with equal values is also passed on.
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

  /** Calls the listener at once with the present measurements, then again with each new reading. Returns a function that unsubscribes. */
  subscribeToDeviceState(listener: (state: DeviceState) => void): () => void {
    return this.#state.subscribe(listener)
  }
}
