import { modelOf } from '../db/model'
import { type TrainerRow, trainer } from '../db/tables/devices'
import { EntityStoreService } from '../members/entity-store'
import type { DomainDbContext } from './context'
import { clamp } from './helpers/numbers'

/** Kilometres in a mile. The formulas for the power of trainers take mph. */
const mile = 1.60934

/** An entry in the list of indoor trainers: a maker, a model of that maker, or a resistance setting of that model. */
export class Trainer extends modelOf(trainer) {
  /** The entry to which this one belongs: the model of a resistance setting, or the maker of a model. Null for a maker. */
  declare readonly parent?: Trainer | null

  /**
   * This entry of the list and those to which it belongs, in the order maker, model, resistance setting. Empty until all of them are
   * loaded.
   */
  get line(): readonly Trainer[] {
    if (this.parentId === null) return [this]
    const above = this.parent?.line ?? []
    return above.length > 0 ? [...above, this] : []
  }

  /** Power in watts that this trainer needs at a speed in km/h. 0 below 3 mph, where its formula isn't valid. */
  powerAt(speed: number): number {
    const v = speed / mile
    if (v < 3) return 0
    const { coefficientA, coefficientB, coefficientC, coefficientD } = this
    return clamp(Math.round(coefficientA + coefficientB * v + coefficientC * v ** 2 + coefficientD * v ** 3), 0, 1500)
  }
}

/** List of the indoor trainers whose power can be computed from their speed. */
export class TrainerService extends EntityStoreService<TrainerRow, Trainer> {
  constructor(db: Pick<DomainDbContext, 'trainers'>) {
    super(db.trainers)
  }
}
