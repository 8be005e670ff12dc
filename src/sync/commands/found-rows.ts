import type { Id } from '../../api/endpoints/sync-endpoint'
import type { CancellationToken } from '../../api/http/cancellation'
import type { DbConnection } from '../../db/connection'
import type { Filter } from '../../db/query-builder'
import type { Keyed, Repository } from '../../db/repository'

/**
 * Rows of a table as a run has read them. Windows may change rows during the run, which can take minutes. So a row is written only if it's
 * still the same; otherwise it waits for the next run.
 */
export class FoundRows<R extends Keyed> {
  readonly #texts = new Map<Id, string>()

  constructor(
    readonly repository: Repository<R>,
    private readonly columns: readonly (keyof R & string)[],
    /** Filter for all rows that the run may touch. */
    private readonly scope: () => Filter<R>,
  ) {}

  /** Reads rows, and remembers their content for `change`. */
  async take(filter: Filter<R>): Promise<R[]> {
    const rows = await this.read(filter)
    for (const row of rows) this.#texts.set(row.id, this.#textOf(row))
    return rows
  }

  read(filter: Filter<R>, repository = this.repository): Promise<R[]> {
    return repository.all({ filter: { ...this.scope(), ...filter }, columns: this.columns })
  }

  /** Runs `work` in a transaction, for those rows that haven't changed since `take`. */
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

  /** Content of a row, for comparison. `imagesLastGenerated` is left out: windows set it after drawing a ride's pictures. */
  #textOf(row: R): string {
    const compared = this.columns.filter((column) => column !== 'imagesLastGenerated')
    return JSON.stringify(compared.map((column) => row[column]))
  }
}
