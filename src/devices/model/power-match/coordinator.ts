import { reaction, when } from 'mobx'
import type { Clock } from '../../../core/clock'
import { PowerMatchMode, TrainerMode } from '../../../enums/devices'
import type { DeviceDiscoveryModel } from '../device-discovery-model'
import type { DeviceViewModel } from '../device-view-model'
import type { PowerMatchOffsetHelper } from './offset-helper'
import type { PowerMatchV2Helper } from './v2-helper'

/**
 * In watts. A lost power meter shows its last value for 15 s. When the trainer's own power has moved by more than this meanwhile, what
 * they differ by says nothing.
 */
const silentFrom = 10

/** How the workout and the rider drive the trainers. */
interface TrainerModes {
  readonly isWorkoutInErgMode: boolean
  getUserConfiguration(trainer: DeviceViewModel): { readonly trainerMode: TrainerMode } | null
}

/**
 * A trainer holds a target by its own measure, which may differ from the rider's power meter. This tells by how much the target has
 * to be changed so that the power meter shows it.
 */
export class PowerMatchCoordinator {
  #watched: DeviceViewModel | null = null
  #unwatch = () => {}
  /** When the power meter showed something new. */
  #lastReading: { readonly meterWatts: number; readonly trainerWatts: number | null } | null = null
  #offset = 0

  constructor(
    private readonly registry: Pick<DeviceDiscoveryModel, 'trainerWithPowerMatch'>,
    private readonly active: { readonly powerDevice: DeviceViewModel | null },
    private readonly modes: TrainerModes,
    private readonly stepwise: PowerMatchOffsetHelper,
    private readonly filtered: PowerMatchV2Helper,
    clock: Clock,
  ) {
    reaction(
      () => registry.trainerWithPowerMatch?.powerMatchAutoV2Responsiveness,
      (responsiveness) => responsiveness !== undefined && filtered.updateConfiguration(responsiveness),
      // Riders drag a slider.
      { fireImmediately: true, scheduler: (run) => clock.after(1000, run) },
    )
  }

  /**
   * In watts. To be asked once a second.
   * @param targetWatts What the trainer holds now, without an offset.
   * @param targetPercent Of FTP: what it gets next.
   */
  calculatePowerMatchOffset(targetWatts: number, targetPercent: number): number {
    const trainer = this.registry.trainerWithPowerMatch
    const { powerDevice: meter } = this.active
    if (!trainer || !meter || meter.isTrainer || !this.#isInErg(trainer)) return 0
    this.#watch(trainer)
    const { powerMatch: mode, power: trainerWatts } = trainer
    const { power: meterWatts } = meter
    if (mode === PowerMatchMode.Manual) return trainer.powerMatchOffset
    if (!meterWatts || meterWatts < 0) return 0
    if (this.#isSilent(meterWatts, trainerWatts)) return this.#offset
    const isComparable = mode === PowerMatchMode.AutoV2 && trainerWatts && trainerWatts > 0
    if (mode === PowerMatchMode.Auto) this.#offset = this.stepwise.getOffset(meterWatts, targetWatts, targetPercent)
    else this.#offset = isComparable ? this.filtered.getOffset(meterWatts, trainerWatts, targetPercent) : 0
    return this.#offset
  }

  /** The next workout begins without an offset. */
  resetPowerMatch() {
    this.#unwatch()
    this.#watched = this.#lastReading = null
    this.#offset = 0
    this.stepwise.reset()
    this.filtered.reset()
  }

  #isSilent(meterWatts: number, trainerWatts: number | null): boolean {
    const last = this.#lastReading
    if (last?.meterWatts !== meterWatts) this.#lastReading = { meterWatts, trainerWatts }
    else if (last.trainerWatts !== null && trainerWatts !== null) return Math.abs(trainerWatts - last.trainerWatts) > silentFrom
    return false
  }

  #isInErg(trainer: DeviceViewModel): boolean {
    return this.modes.isWorkoutInErgMode && this.modes.getUserConfiguration(trainer)?.trainerMode === TrainerMode.Erg
  }

  /** What was found out in one mode is of no use in another. */
  #watch(trainer: DeviceViewModel) {
    if (trainer === this.#watched) return
    this.#unwatch()
    this.#watched = trainer
    const mode = trainer.powerMatch
    this.#unwatch = when(
      () => trainer.powerMatch !== mode || !this.#isInErg(trainer),
      () => this.resetPowerMatch(),
    )
  }
}
