import { modelOf } from '../../db/model'
import { type CyclingProgressionLevelRow, cyclingProgressionLevel } from '../../db/tables/progression'
import { ProgressionId } from '../../enums/progression'
import { EntityStoreService } from '../../members/entity-store'
import type { DomainDbContext } from '../context'
import { roundTo } from '../helpers/numbers'

/** Copy of the member's level in a training zone. It stays the same when the level in the database changes. */
export interface ProgressionLevelSnapshot extends CyclingProgressionLevelRow {
  roundedProgressionLevel: number
}

/** The member's level in one training zone. Its id is the zone's `ProgressionId`. */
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

  /** The member's level in each training zone, without zones that this release doesn't know. */
  getValidProgressionLevels(): CyclingProgressionLevel[] {
    return this.entityList.filter(({ id }) => id in ProgressionId)
  }
}
