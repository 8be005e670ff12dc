import type { DateTime } from 'luxon'
import type { SystemInfoProvider } from '../core/system-info'
import type { Locale, MemberRole } from '../enums/member'
import type { ExternalService } from '../enums/services'
import type { EntityChangeManager } from './changes'
import type { DbConnection } from './connection'
import type { Model, PlainModel } from './model'
import type { Keyed, Repository } from './repository'
import { DbSet, MemberDbSet, type SetOptions, TranslationDbSet } from './sets'
import type { TableShape } from './shapes'
import type { WorkoutRecordRow } from './tables/rides'

/** Whoever knows the signed-in member, as something that can be followed. */
export interface SignedInMember {
  readonly current: {
    readonly id: number
    readonly locale: Locale | null
    readonly connectedPushProviders?: readonly ExternalService[]
    hasRole?(role: MemberRole): boolean
  } | null
  readonly timezoneId?: string
  /** The member's today, as the midnight in UTC. */
  readonly todaysDate?: DateTime | null
  /** Known before the member's row has been read. */
  readonly memberId?: number | null
  /** Has the sets that are needed to know the member. */
  readonly db?: DbContext
}

/**
 * Has a set for each table. A window has one context, which is told so by `setIsManagedByScopedContainer` before the first
 * query: from then on to `dispose` it holds the rows that it has read, and they follow every change.
 */
export class DbContext {
  readonly #sets = new Map<TableShape, DbSet>()
  #isManaged = false

  constructor(
    readonly connection: DbConnection,
    readonly memberService: SignedInMember,
    readonly entityChangeManager: EntityChangeManager,
    readonly systemInfoProvider?: SystemInfoProvider,
    readonly translationService?: { readonly selectedLanguage: string },
    readonly workoutRecordRepository?: Repository<WorkoutRecordRow>,
  ) {}

  /** Where the member lives. */
  get timezoneId(): string | undefined {
    return this.memberService.timezoneId ?? this.systemInfoProvider?.timezone
  }

  set<R extends Keyed>(table: TableShape<R>): DbSet<R> | undefined {
    return (this.#sets.get(table) as DbSet<R> | undefined) ?? this.memberService.db?.set(table)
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
  protected dataSet<R extends Keyed, E extends Model<R> = PlainModel<R>>(table: TableShape<R>, options?: SetOptions<R, E>): DbSet<R, E> {
    const known = this.memberService.db?.set(table)
    if (known) return known as DbSet<R, E>
    return this.#add('memberId' in table.columns ? new MemberDbSet(table, this, options) : new DbSet(table, this, options))
  }

  protected translationSet<R extends Keyed>(table: TableShape<R>): DbSet<R, PlainModel<R>> {
    return this.#add(new TranslationDbSet<R, PlainModel<R>>(table, this))
  }

  #add<R extends Keyed, E extends Model<R>>(set: DbSet<R, E>): DbSet<R, E> {
    this.#sets.set(set.table, set)
    return set
  }
}
