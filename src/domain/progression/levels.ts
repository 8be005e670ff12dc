import type { MessageBus } from '../../core/bus/message-bus'
import type { EntityChangeManager } from '../../db/changes'
import { lazyEntity } from '../../db/lazy-entity'
import { modelOf } from '../../db/model'
import type { CyclingProgressionLevelRepository } from '../../db/repositories'
import { type CyclingProgressionLevel as CyclingProgressionLevelRow, cyclingProgressionLevel } from '../../db/tables/progression'
import { ProgressionId } from '../../enums/progression'
import type { Credentials } from '../../members/entity-store'
import type { Member } from '../../members/member'
import type { MemberService } from '../../members/member-service'
import { MemberStoreService } from '../../members/member-store'
import { roundTo } from '../helpers/numbers'

/** A level as it was at one time. */
export interface ProgressionLevelSnapshot extends CyclingProgressionLevelRow {
  roundedProgressionLevel: number
}

/** The member's level in the zone that is its id. */
export class CyclingProgressionLevel extends modelOf(cyclingProgressionLevel) {
  constructor(
    row: CyclingProgressionLevelRow,
    private readonly members: MemberService,
  ) {
    super(row)
  }

  get roundedProgressionLevel(): number {
    return roundTo(this.progressionLevel, 1)
  }

  get lazyMember(): Member | null {
    return lazyEntity(this.members, this.memberId)
  }

  getSnapshot(): ProgressionLevelSnapshot {
    return { ...this.row, roundedProgressionLevel: this.roundedProgressionLevel }
  }
}

export class CyclingProgressionLevelService extends MemberStoreService<CyclingProgressionLevelRow, CyclingProgressionLevel> {
  constructor(
    repository: CyclingProgressionLevelRepository,
    bus: MessageBus,
    credentials: Credentials & { readonly isInitialized: boolean },
    entityChangeManager: EntityChangeManager,
    private readonly members: MemberService,
  ) {
    super(repository, bus, credentials, entityChangeManager)
  }

  /** Without those of zones that this release doesn't know. */
  getValidProgressionLevels(): CyclingProgressionLevel[] {
    return this.entityList.filter(({ id }) => id in ProgressionId)
  }

  protected override createDomainEntity(row: CyclingProgressionLevelRow): CyclingProgressionLevel {
    return new CyclingProgressionLevel(row, this.members)
  }
}
