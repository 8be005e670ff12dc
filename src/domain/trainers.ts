import { modelOf } from '../db/model'
import { type TrainerRow, trainer } from '../db/tables/devices'
import { EntityStoreService } from '../members/entity-store'
import type { DomainDbContext } from './context'
import { clamp } from './helpers/numbers'

/** In the unit of the power curves: kilometres in a mile. */
const mile = 1.60934

/** A maker, a model of theirs, or a resistance setting of the model. */
export class Trainer extends modelOf(trainer) {
  /** Null for a maker. */
  declare readonly parent?: Trainer | null

  /** From the maker down to this one. Empty until all of them have been read. */
  get line(): readonly Trainer[] {
    if (this.parentId === null) return [this]
    const above = this.parent?.line ?? []
    return above.length > 0 ? [...above, this] : []
  }

  /** The watts that it takes to ride it at this speed, in km/h. Below 3 mph the curves mean nothing. */
  powerAt(speed: number): number {
    const v = speed / mile
    if (v < 3) return 0
    const { coefficientA, coefficientB, coefficientC, coefficientD } = this
    return clamp(Math.round(coefficientA + coefficientB * v + coefficientC * v ** 2 + coefficientD * v ** 3), 0, 1500)
  }
}

/** The trainers whose power can be told from their speed. */
export class TrainerService extends EntityStoreService<TrainerRow, Trainer> {
  constructor(db: Pick<DomainDbContext, 'trainers'>) {
    super(db.trainers)
  }
}
