import { computed, makeObservable } from 'mobx'
import type { ActiveDeviceSelector } from './active-device-selector'
import type { VirtualPowerDevice } from './virtual-power-device'

/** Where the rider's power comes from: a device that measures it, or an estimate from the speed. */
export interface PowerSourceInfo {
  readonly id: string
  readonly name: string
  readonly kind: 'trainer' | 'powerMeter' | 'virtualPower'
}

/** The rider's current power, heart rate, cadence and speed, null where no device measures them. All properties are observable. */
export class RideSensorData {
  constructor(
    private readonly selector: ActiveDeviceSelector,
    private readonly virtualPower: Pick<VirtualPowerDevice, 'power' | 'hasPower' | 'powerSource'>,
  ) {
    makeObservable(this, { powerSource: computed })
  }

  get heartRate(): number | null {
    return this.selector.heartRate
  }

  /** Speed in km/h, without spikes. */
  get speed(): number | null {
    return this.selector.smoothedSpeed
  }

  get cadence(): number | null {
    return this.selector.cadence
  }

  get hasCadence(): boolean {
    return this.selector.hasCadence
  }

  /** Measured power, without estimates from speed. */
  get realPower(): number | null {
    return this.selector.power
  }

  get hasRealPower(): boolean {
    return this.selector.hasPower
  }

  /** Name of the device that measures the power. */
  get realPowerSource(): string | null {
    return this.selector.powerDevice?.name ?? null
  }

  get power(): number | null {
    return this.realPower ?? this.virtualPower.power
  }

  get hasPower(): boolean {
    return this.power !== null
  }

  get powerSource(): PowerSourceInfo | null {
    const { hasPower, powerDevice } = this.selector
    if (hasPower && powerDevice) {
      const { id, name, isTrainer } = powerDevice
      return { id, name, kind: isTrainer ? 'trainer' : 'powerMeter' }
    }
    const { powerSource: name } = this.virtualPower
    return this.virtualPower.hasPower && name ? { id: 'virtual-power', name, kind: 'virtualPower' } : null
  }

  get hasPowerMeterConnected(): boolean {
    return this.selector.powerDevice?.isTrainer === false
  }
}
