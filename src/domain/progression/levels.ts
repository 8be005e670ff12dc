import { modelOf } from '../../db/model'
import { type CyclingProgressionLevelRow, cyclingProgressionLevel } from '../../db/tables/progression'
import { ProgressionId } from '../../enums/progression'
import { EntityStoreService } from '../../members/entity-store'
import type { DomainDbContext } from '../context'
import { roundTo } from '../helpers/numbers'

/** A level as it was at one time. */
export interface ProgressionLevelSnapshot extends CyclingProgressionLevelRow {
  roundedProgressionLevel: number
}

/** The member's level in the zone that is its id. */
export class CyclingProgressionLevel extends modelOf(cyclingProgressionLevel) {
  get roundedProgressionLevel(): number {
    return roundTo(this.progressionLevel, 1)
  }

  getSnapshot(): ProgressionLevelSnapshot {
    return { ...this.row, roundedProgressionLevel: this.roundedProgressionLevel }
  }
}

export class CyclingProgressionLevelService extends EntityStoreService<CyclingProgressionLevelRow, CyclingProgressionLevel> {
  constructor(db: Pick<DomainDbContext, 'cyclingProgressionLevels'>) {
    super(db.cyclingProgressionLevels)
  }

  /** Without those of zones that this release doesn't know. */
  getValidProgressionLevels(): CyclingProgressionLevel[] {
    return this.entityList.filter(({ id }) => id in ProgressionId)
  }
}
