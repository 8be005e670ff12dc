import type { PrimeData } from '../../api/endpoints/prime'
import type { EndpointOptions, SyncEndpoint } from '../../api/endpoints/sync-endpoint'
import type { CancellationToken } from '../../api/http/cancellation'
import type { DbConnection } from '../../db/connection'
import type { Keyed } from '../../db/repository'
import type { TableShape } from '../../db/shapes'
import { readRecord, type WebFields } from '../../domain/web-records/fields'
import type { RunContext } from '../actions/run'

export type WebRecord = Readonly<Record<string, any>>

/** How the rows of a table travel between this computer and the web service. */
export interface SyncEntityDefinition<R extends Keyed = any> {
  readonly table: TableShape<R>
  readonly endpoint: EndpointOptions | ((context: RunContext) => SyncEndpoint)
  /** Every key that the service's records have. */
  readonly fields: WebFields
  /** In place of reading the fields. Answers what the record tells, and no more. */
  map?(record: WebRecord, context: RunContext): Partial<R>
  /** What each downloaded row has besides. Its member, and that it's synchronised, are added in any case. */
  readonly constants?: Partial<R>
  /**
   * Writes what belongs to the row but stands elsewhere, such as its file, right before the row itself. Answers what that
   * changes of the row.
   */
  attach?(record: WebRecord, row: Partial<R>, context: RunContext, transaction: DbConnection): Promise<Partial<R> | undefined>
  /** For rows that others write, with all that belongs to them. Answers the row as it's written, or nothing if it stays as it is. */
  write?(
    record: WebRecord,
    row: Partial<R> & Pick<R, 'id'>,
    context: RunContext,
    transaction: DbConnection,
  ): Promise<Partial<R> | undefined>
  /** Removes what deleted rows leave elsewhere. */
  detach?(ids: readonly R['id'][], context: RunContext, transaction: DbConnection): Promise<void>
  /** What `isEligible` reads, besides id and time. Rows that can be sent are read whole. */
  readonly columns?: readonly (keyof R & string)[]
  /** Others take no part, and neither does what the service has under their ids. */
  isEligible?(row: R): boolean
  /** Is the service's row to take its place, whatever their times say? */
  isOutdated?(row: R): boolean
  /** Selects ids that take no part, here or at the service. `?` is the member. */
  readonly leftOut?: string
  /** Calendar screens show it. */
  readonly isCalendarRelated?: boolean
  /** The rows came with the application, so only those that have changed since then are fetched. */
  readonly pullFromEmbedded?: boolean
  /** After how many batches windows hear of the new rows. Without it, at the end. */
  readonly batchesPerSavedPublish?: number
  readonly outbound?: Outbound<R>
  /** How the first run after a sign-in finds the rows that it brings. */
  readonly prime?: {
    readonly stubs: Exclude<keyof PrimeData, 'range'>
    /** The column whose time lies within the run's range. Without it, that run deletes nothing. */
    readonly date?: keyof R & string
  }
}

export interface Outbound<R extends Keyed = any> {
  /** Has the row changed here? */
  isEligible(row: R): boolean
  /** Reads what goes with the row but stands elsewhere, such as its file, while nobody can change either. */
  readMore?(row: R, context: RunContext): Promise<unknown>
  /** Answers what the service's answer changes of the row; its new time must be among that. `more` is what `readMore` has read. */
  push(row: R, context: RunContext, cancelToken: CancellationToken, more?: any): Promise<Partial<R>>
  /** Gets the rows that the service has taken. */
  onPushed?(rows: readonly R[], context: RunContext): Promise<void>
  /** Has the row been deleted here? Then it's neither sent nor fetched. */
  isDeletion?(row: R): boolean
  /** What the service doesn't have any more counts as deleted. */
  delete?(id: R['id'], context: RunContext, cancelToken: CancellationToken): Promise<void>
}

/** What a record says about its row. What the record lacks stays as it is. */
export const changesOf = <R extends Keyed>({ fields, map }: SyncEntityDefinition<R>, record: WebRecord, context: RunContext): Partial<R> =>
  map ? map(record, context) : readRecord<R>(fields, record)

/** The row of a downloaded record. */
export function toRow<R extends Keyed>(definition: SyncEntityDefinition<R>, record: WebRecord, context: RunContext): Partial<R> {
  const { columns } = definition.table
  return {
    ...changesOf(definition, record, context),
    ...definition.constants,
    ...('memberId' in columns && { memberId: context.member.id }),
    ...('isSynchronized' in columns && { isSynchronized: true }),
  }
}
