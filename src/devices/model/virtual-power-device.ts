import { computed, makeObservable } from 'mobx'
import type { Trainer, TrainerService } from '../../domain/trainers'
import type { MemberService } from '../../members/member-service'
import type { ActiveDeviceSelector } from './active-device-selector'

/** Estimates the rider's power from the speed, for trainers with a known power curve. All properties are observable. */
export class VirtualPowerDevice {
  constructor(
    private readonly selector: Pick<ActiveDeviceSelector, 'smoothedSpeed' | 'hasPower'>,
    private readonly members: Pick<MemberService, 'current'>,
    private readonly trainers: Pick<TrainerService, 'getOrFetch'>,
  ) {
    makeObservable(this, { power: computed })
  }

  /**
   * The trainer model, or its resistance setting, that the member has chosen so that power can be estimated from speed.
   * Null if none is chosen, or until it has been loaded.
   */
  get trainer(): Trainer | null {
    const id = this.members.current?.trainerId
    return id ? this.trainers.getOrFetch(id) : null
  }

  /** Estimated power in watts. */
  get power(): number | null {
    const { smoothedSpeed } = this.selector
    return smoothedSpeed === null ? null : (this.trainer?.powerAt(smoothedSpeed) ?? null)
  }

  get hasPower(): boolean {
    return this.power !== null
  }

  /** True when the rider's power is estimated from the speed, as no device measures it. */
  get isConnected(): boolean {
    return !this.selector.hasPower && this.hasPower
  }

  get powerSource(): string | null {
    return this.trainer?.description ?? null
  }

  get trainerManufacturer(): Trainer | null {
    return this.trainer?.line[0] ?? null
  }

  get trainerModel(): Trainer | null {
    return this.trainer?.line[1] ?? null
  }

  get trainerResistance(): Trainer | null {
    return this.trainer?.line[2] ?? null
  }
}
