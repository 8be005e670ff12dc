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

/** Provides the signed-in member; observable. */
export interface SignedInMember {
  readonly current: {
    readonly id: number
    readonly locale: Locale | null
    readonly connectedPushProviders?: readonly ExternalService[]
    hasRole?(role: MemberRole): boolean
  } | null
  readonly timezoneId?: string
  /** The present date in the member's time zone, as midnight in UTC. */
  readonly todaysDate?: DateTime | null
  /** The id of the signed-in member, which is known before the member's row has been read from the database. */
  readonly memberId?: number | null
  /**
   * The `DbContext` with the tables that are needed to know the member, such as the settings. Every other `DbContext` shares these tables,
   * so that a window has each of their rows in memory only once.
   */
  readonly db?: DbContext
}

/**
 * Gives access to the database: a `DbSet` for each table. A window calls `setIsManagedByScopedContainer` before its first query. From then
 * until `dispose`, all rows that it has read stay in memory, and follow every change in the database.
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

  /** The member's time zone or, if it's unknown, the computer's. */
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

  /** Stops updating the rows in memory. Queries still work afterwards, but their results no longer change. */
  dispose = () => {
    for (const set of this.#sets.values()) set.dispose()
  }

  /**
   * Creates the `DbSet` that reads and writes a table. If the table has a column `memberId`, it contains only rows of the signed-in member.
   */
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
