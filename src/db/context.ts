import type { SystemInfoProvider } from '../core/system-info'
import type { Locale } from '../enums/member'
import type { EntityChangeManager } from './changes'
import type { DbConnection } from './connection'
import type { Entity, PlainEntity } from './entity'
import type { Keyed, Repository } from './repository'
import { DbSet, MemberDbSet, type SetOptions } from './sets'
import type { TableShape } from './shapes'
import type { WorkoutRecord } from './tables/rides'

/** Whoever knows the signed-in member, as something that can be followed. */
export interface SignedInMember {
  readonly current: { readonly id: number; readonly locale: Locale | null } | null
}

/**
 * Holds a set for each table. Whoever shows rows on a screen calls `setIsManagedByScopedContainer` before the first
 * query and `dispose` at the end: in between, the sets follow every change.
 */
export class DbContext {
  readonly #sets = new Map<TableShape, DbSet>()
  #isManaged = false

  constructor(
    readonly connection: DbConnection,
    readonly memberService: SignedInMember,
    readonly entityChangeManager: EntityChangeManager,
    readonly systemInfoProvider: SystemInfoProvider,
    readonly translationService: { readonly selectedLanguage: string },
    readonly workoutRecordRepository?: Repository<WorkoutRecord>,
  ) {}

  set<R extends Keyed>(table: TableShape<R>): DbSet<R> | undefined {
    return this.#sets.get(table) as DbSet<R> | undefined
  }

  isManagedByScopedContainer(): boolean {
    return this.#isManaged
  }

  setIsManagedByScopedContainer() {
    this.#isManaged = true
  }

  /** Queries still work afterwards, but what they find doesn't change any more. */
  dispose = () => {
    for (const set of this.#sets.values()) set.dispose()
  }

  /** The set of a table with the column `memberId` has only the signed-in member's rows. */
  protected dataSet<R extends Keyed, E extends Entity<R> = PlainEntity<R>>(
    table: TableShape<R>,
    options: SetOptions<R, E> = {},
  ): DbSet<R, E> {
    const Type = 'memberId' in table.columns ? MemberDbSet : DbSet
    const set = new Type<R, E>(table, this, options)
    this.#sets.set(table, set)
    return set
  }
}
