import type { PrimeData } from '../../api/endpoints/prime'
import type { EndpointOptions, SyncEndpoint } from '../../api/endpoints/sync-endpoint'
import type { CancellationToken } from '../../api/http/cancellation'
import type { DbConnection } from '../../db/connection'
import type { Keyed } from '../../db/repository'
import type { TableShape } from '../../db/shapes'
import { readRecord, type WebFields } from '../../domain/web-records/fields'
import type { RunContext } from '../actions/run'

export type WebRecord = Readonly<Record<string, any>>

/** Describes how the rows of a table are exchanged between this computer and the web service. */
export interface SyncEntityDefinition<R extends Keyed = any> {
  readonly table: TableShape<R>
  readonly endpoint: EndpointOptions | ((context: RunContext) => SyncEndpoint)
  /** All keys of the web service's records. */
  readonly fields: WebFields
  /** Converts a record instead of `fields`. Returns only columns about which the record says something. */
  map?(record: WebRecord, context: RunContext): Partial<R>
  /** Values that every downloaded row gets. `memberId` and `isSynchronized` are set in any case. */
  readonly constants?: Partial<R>
  /**
   * Stores data that belongs to the row but is kept elsewhere, such as its file, right before the row itself. Returns columns that change
   * because of it.
   */
  attach?(record: WebRecord, row: Partial<R>, context: RunContext, transaction: DbConnection): Promise<Partial<R> | undefined>
  /**
   * Replaces the usual writing of a downloaded row, together with all that belongs to it. Returns the row as written, or undefined if the
   * stored row stays as it is.
   */
  write?(
    record: WebRecord,
    row: Partial<R> & Pick<R, 'id'>,
    context: RunContext,
    transaction: DbConnection,
  ): Promise<Partial<R> | undefined>
  /** Removes data of deleted rows that is kept elsewhere, such as files. */
  detach?(ids: readonly R['id'][], context: RunContext, transaction: DbConnection): Promise<void>
  /** Columns that `isEligible` needs, besides id and time. Tables with `outbound` always have all columns read. */
  readonly columns?: readonly (keyof R & string)[]
  /** False for rows that aren't synchronised. Records with their ids are ignored, too. */
  isEligible?(row: R): boolean
  /** Whether the web service's row replaces this one, whatever their times say. */
  isOutdated?(row: R): boolean
  /** SQL that selects ids which aren't synchronised, neither here nor at the web service. `?` is the member's id. */
  readonly leftOut?: string
  /** Whether calendar screens show the table. */
  readonly isCalendarRelated?: boolean
  /** The rows come with the application, so only those that have changed since then are fetched. */
  readonly pullFromEmbedded?: boolean
  /** Number of batches after which windows are told of new rows. Without it they are told at the end. */
  readonly batchesPerSavedPublish?: number
  readonly outbound?: Outbound<R>
  /** How the first run after a sign-in finds the rows that it fetches. */
  readonly prime?: {
    readonly stubs: Exclude<keyof PrimeData, 'range'>
    /** Column whose time must lie within the run's range. Without it, that run deletes nothing. */
    readonly date?: keyof R & string
  }
}

export interface Outbound<R extends Keyed = any> {
  /** Whether the row was changed here and must be sent. */
  isEligible(row: R): boolean
  /** Reads data that belongs to the row but is kept elsewhere, such as its file, in a transaction in which neither can change. */
  readMore?(row: R, context: RunContext): Promise<unknown>
  /**
   * Sends the row. Returns the columns that change with the web service's answer, which must include `updated`. `more` is the result of
   * `readMore`.
   */
  push(row: R, context: RunContext, cancelToken: CancellationToken, more?: any): Promise<Partial<R>>
  /** Called with the rows that the web service has accepted. */
  onPushed?(rows: readonly R[], context: RunContext): Promise<void>
  /** Whether the row was deleted here. Such rows are neither sent nor fetched. */
  isDeletion?(row: R): boolean
  /** Deletes the row at the web service. Succeeds also if it doesn't exist there any more. */
  delete?(id: R['id'], context: RunContext, cancelToken: CancellationToken): Promise<void>
}

/** Columns of a row that a record contains. All other columns stay as they are. */
export const changesOf = <R extends Keyed>({ fields, map }: SyncEntityDefinition<R>, record: WebRecord, context: RunContext): Partial<R> =>
  map ? map(record, context) : readRecord<R>(fields, record)

/** Converts a downloaded record to a row. */
export function toRow<R extends Keyed>(definition: SyncEntityDefinition<R>, record: WebRecord, context: RunContext): Partial<R> {
  const { columns } = definition.table
  return {
    ...changesOf(definition, record, context),
    ...definition.constants,
    ...('memberId' in columns && { memberId: context.member.id }),
    ...('isSynchronized' in columns && { isSynchronized: true }),
  }
}
