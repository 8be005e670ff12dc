import { type EndpointOptions, type Id, isRefusal, type Stub, SyncEndpoint } from '../../api/endpoints/sync-endpoint'
import { type CancellationToken, isCancellation } from '../../api/http/cancellation'
import { HttpError } from '../../api/http/client'
import { MessageType } from '../../core/bus/message-type'
import type { DbConnection } from '../../db/connection'
import { toStored } from '../../db/converters'
import type { Filter } from '../../db/query-builder'
import type { Keyed, Repository } from '../../db/repository'
import type { DbSet } from '../../db/sets'
import type { TableShape } from '../../db/shapes'
import { readRecord, type WebFields } from '../../domain/web-records/fields'
import type { RunContext } from '../actions/run'
import { SyncContext } from '../actions/unit'
import { compare, type LocalRow, type SyncManifest } from './manifest'

type Record = Readonly<globalThis.Record<string, any>>

/** How the rows of a table travel between this computer and the web service. */
export interface SyncEntityDefinition<R extends Keyed = any> {
  readonly table: TableShape<R>
  readonly endpoint: EndpointOptions | ((context: RunContext) => SyncEndpoint)
  /** Every key that the service's records have. */
  readonly fields: WebFields
  /** In place of reading the fields. The row's member, and that it's synchronised, are added in either case. */
  map?(record: Record, context: RunContext): Partial<R>
  /**
   * Writes what belongs to the row but stands elsewhere, such as its file, right before the row itself. Answers what that
   * changes of the row.
   */
  attach?(record: Record, row: Partial<R>, context: RunContext, transaction: DbConnection): Promise<Partial<R> | undefined>
  /** Others take no part, and neither does what the service has under their ids. */
  isEligible?(row: R): boolean
  /** For tables without a column for the member: a condition that rows of other members than `?` meet. */
  readonly othersRows?: string
  /** Calendar screens show it. */
  readonly isCalendarRelated?: boolean
  /** The rows came with the application, so only those that have changed since then are fetched. */
  readonly pullFromEmbedded?: boolean
  /** After how many batches windows hear of the new rows. Without it, at the end. */
  readonly batchesPerSavedPublish?: number
  readonly outbound?: Outbound<R>
  /** How the first run after a sign-in finds the rows that it brings. */
  readonly prime?: {
    readonly stubs:
      | 'annotations'
      | 'calendarRecurrences'
      | 'cyclingProgressionLevels'
      | 'workoutRecords'
      | 'activities'
      | 'plannedActivities'
    /** The column whose time must lie within its range. Without it, that run deletes nothing. */
    readonly date?: keyof R & string
  }
}

export interface Outbound<R extends Keyed> {
  /** Has the row changed here? */
  isEligible(row: R): boolean
  /** Answers what the service's answer changes of the row, `updated` among it. */
  push(row: R, context: RunContext, cancelToken: CancellationToken): Promise<Partial<R>>
  /** Has the row been deleted here? Then it's only deleted: neither sent nor fetched. */
  isDeletion?(row: R): boolean
  delete?(id: R['id'], context: RunContext, cancelToken: CancellationToken): Promise<void>
  /** Gets the rows that the service has taken. */
  onPushed?(rows: readonly R[], context: RunContext): Promise<void>
}

interface Entry<R> {
  record: Record
  row: Partial<R> & { id: Id }
}

/**
 * Brings a table here and at the web service into step. Windows write meanwhile, so a row is only written while it's still as
 * it was found; else it waits for the next run. The change that reaches the service last wins, whatever the clocks say.
 */
export class SyncCommand<R extends Keyed = any> extends SyncContext {
  readonly endpoint: SyncEndpoint
  protected readonly dbSet: DbSet<R>
  /** The rows as they were found, or sent. */
  readonly #found = new Map<Id, string>()
  readonly #columns: (keyof R & string)[]
  #preferredBatchSize = Number.POSITIVE_INFINITY

  constructor(
    context: RunContext,
    readonly definition: SyncEntityDefinition<R>,
  ) {
    super(context, 'SyncCommand')
    const { table, endpoint, outbound } = definition
    this.endpoint = typeof endpoint === 'function' ? endpoint(context) : new SyncEndpoint(context.httpClient, endpoint)
    this.dbSet = context.dbContext.set(table)!
    const names = table.columnsArray.map((column) => column.propertyName) as (keyof R & string)[]
    this.#columns = names.filter((name) => (outbound ? name !== 'imagesLastGenerated' : name === 'id' || name === 'updated'))
  }
  async execute(_cancelToken: CancellationToken): Promise<void> {
    throw new Error('not built yet')
  }
}
