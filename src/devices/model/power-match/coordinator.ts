import { reaction, when } from 'mobx'
import type { Clock } from '../../../core/clock'
import { PowerMatchMode, TrainerMode } from '../../../enums/devices'
import type { DeviceDiscoveryModel } from '../device-discovery-model'
import type { DeviceViewModel } from '../device-view-model'
import type { PowerMatchOffsetHelper } from './offset-helper'
import type { PowerMatchV2Helper } from './v2-helper'

/**
 * Watts by which the trainer's power may change while the power meter repeats its last value. If it changes more, the
 * meter counts as out of range, and the correction of the trainer's target stays as it is. Meters that are out of range
 * repeat their last value for 15 s.
 */
const silentFrom = 10

/** Tells which trainer modes the workout and the rider have chosen. */
interface TrainerModes {
  readonly isWorkoutInErgMode: boolean
  getUserConfiguration(trainer: DeviceViewModel): { readonly trainerMode: TrainerMode } | null
}

/**
 * Trainers hold a target by their own measurement, and a power meter may show another power. This class computes how
 * many watts to add to the trainer's target (the offset) so that the power meter shows the target.
 */
export class PowerMatchCoordinator {
  #watched: DeviceViewModel | null = null
  #unwatch = () => {}
  /** Power shown by the power meter and by the trainer when the power meter's value last changed. */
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
      // Apply a new setting for how fast the offset reacts only after a second, as riders drag a slider to change it.
      { fireImmediately: true, scheduler: (run) => clock.after(1000, run) },
    )
  }

  /**
   * Returns how many watts to add to the trainer's target. Must be called once a second.
   * @param targetWatts The trainer's present target, without an offset.
   * @param targetPercent The next target in percent of FTP.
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

  /** Resets the offset that is added to the trainer's targets, before the next workout. */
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

  /** Resets the offset when the rider changes the power match mode or the trainer leaves ERG mode, as each mode computes its own. */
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
