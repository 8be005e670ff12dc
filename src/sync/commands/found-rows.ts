import type { Id } from '../../api/endpoints/sync-endpoint'
import type { CancellationToken } from '../../api/http/cancellation'
import type { DbConnection } from '../../db/connection'
import type { Filter } from '../../db/query-builder'
import type { Keyed, Repository } from '../../db/repository'

/**
 * Rows of a table as a sync job has read them. Windows may change rows while the job runs, which can take minutes. So the job writes a row
 * only if it's still as it was read; otherwise the row waits for the next sync.
 */
export class FoundRows<R extends Keyed> {
  readonly #texts = new Map<Id, string>()

  constructor(
    readonly repository: Repository<R>,
    private readonly columns: readonly (keyof R & string)[],
    /** Filter for the rows that the sync job may read and change. */
    private readonly scope: () => Filter<R>,
  ) {}

  /** Reads rows, and remembers their content so that `change` can tell whether it's still the same. */
  async take(filter: Filter<R>): Promise<R[]> {
    const rows = await this.read(filter)
    for (const row of rows) this.#texts.set(row.id, this.#textOf(row))
    return rows
  }

  read(filter: Filter<R>, repository = this.repository): Promise<R[]> {
    return repository.all({ filter: { ...this.scope(), ...filter }, columns: this.columns })
  }

  /** Runs `work` in a transaction, with those rows that haven't changed since they were read by `take`. */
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

  /**
   * Content of a row as text, to find out whether it has changed. `imagesLastGenerated` doesn't count: windows set it after drawing a
   * ride's pictures.
   */
  #textOf(row: R): string {
    const compared = this.columns.filter((column) => column !== 'imagesLastGenerated')
    return JSON.stringify(compared.map((column) => row[column]))
  }
}
