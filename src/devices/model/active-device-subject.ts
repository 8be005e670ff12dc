import { reaction } from 'mobx'
import { ObservableValue } from '../../core/observable-value'
import type { ActiveDeviceSelector } from './active-device-selector'
import type { PowerSourceInfo, RideSensorData } from './ride-sensor-data'
import type { RrIntervalHub } from './rr-interval-hub'

/** Measurements of the connected devices at one moment. Null where no device measures the value. */
export interface DeviceState {
  readonly cadence: number | null
  /** Power in watts, measured or estimated. */
  readonly instantaneousPower: number | null
  /** Always null: screens smooth the power themselves. */
  readonly smoothedPower: number | null
  readonly heartRate: number | null
  /** Speed in km/h. */
  readonly speed: number | null
  readonly isPowerAvailable: boolean
  /** True when power or cadence is measured, so that pauses in pedalling can be detected. */
  readonly isPedalingAvailable: boolean
  readonly powerSource: PowerSourceInfo | null
}

/** Sends each new reading to the player, also one with the same values as the last. */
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
        // Observe the ticks, so that readings with equal values also run the reaction.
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

  /** Calls the listener at once with the present state, then with each new one. Returns a function that unsubscribes. */
  subscribeToDeviceState(listener: (state: DeviceState) => void): () => void {
    return this.#state.subscribe(listener)
  }
}
