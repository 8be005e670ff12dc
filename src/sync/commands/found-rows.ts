import type { Id } from '../../api/endpoints/sync-endpoint'
import type { CancellationToken } from '../../api/http/cancellation'
import type { DbConnection } from '../../db/connection'
import type { Filter } from '../../db/query-builder'
import type { Keyed, Repository } from '../../db/repository'

/**
 * The rows of a table as a run has found them. Windows write meanwhile, and a run may take minutes: so a row is written only
 * while it's still the same. Else it waits for the next run.
 */
export class FoundRows<R extends Keyed> {
  readonly #texts = new Map<Id, string>()

  constructor(
    readonly repository: Repository<R>,
    private readonly columns: readonly (keyof R & string)[],
    /** Which rows the run is about. */
    private readonly scope: () => Filter<R>,
  ) {}

  /** Reads rows and remembers them as they are. */
  async take(filter: Filter<R>): Promise<R[]> {
    const rows = await this.read(filter)
    for (const row of rows) this.#texts.set(row.id, this.#textOf(row))
    return rows
  }

  read(filter: Filter<R>, repository = this.repository): Promise<R[]> {
    return repository.all({ filter: { ...this.scope(), ...filter }, columns: this.columns })
  }

  /** Does the work, in a transaction, for those of the rows that are still as they were found. */
  async change(
    ids: readonly Id[],
    cancelToken: CancellationToken,
    work: (ids: R['id'][], repository: Repository<R>, transaction: DbConnection) => Promise<void>,
  ): Promise<void> {
    cancelToken.throwIfAborted()
    const change = async (transaction: DbConnection) => {
      const repository = this.repository.on(transaction)
      const rows = await this.read({ id: ids } as Filter<any>, repository)
      const texts = new Map(rows.map((row) => [row.id, this.#textOf(row)]))
      const unchanged = ids.filter((id) => texts.get(id) === this.#texts.get(id))
      await work(unchanged, repository, transaction)
    }
    await this.repository.connection.transaction(change, { beforeCommit: () => cancelToken.throwIfAborted() })
  }

  /** Windows note in the row when they have drawn its pictures, which is no change of it. */
  #textOf(row: R): string {
    const compared = this.columns.filter((column) => column !== 'imagesLastGenerated')
    return JSON.stringify(compared.map((column) => row[column]))
  }
}
