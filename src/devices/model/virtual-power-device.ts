import { computed, makeObservable } from 'mobx'
import type { Trainer, TrainerService } from '../../domain/trainers'
import type { MemberService } from '../../members/member-service'
import type { ActiveDeviceSelector } from './active-device-selector'

/** Estimates the power from the speed, for trainers with a known power curve. All properties are observable. */
export class VirtualPowerDevice {
  constructor(
    private readonly selector: Pick<ActiveDeviceSelector, 'smoothedSpeed' | 'hasPower'>,
    private readonly members: Pick<MemberService, 'current'>,
    private readonly trainers: Pick<TrainerService, 'getOrFetch'>,
  ) {
    makeObservable(this, { power: computed })
  }

  /** The trainer that the rider has chosen: a resistance setting, or a model that has none. Null until it has been loaded. */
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

  /** True when the estimate is in use, as no device measures the power. */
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
