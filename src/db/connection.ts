import { type NamedToken, token } from '../core/services'
import type { SqliteFile, SqlRecord, SqlValue, Statement, StatementResult } from '../platform/machine'

type Values = Statement['values']

/** A connection to a database file, or to an open transaction. It works the same way in pages and in Node processes. */
export interface DbConnection {
  /** Runs a text with any number of SQL statements, which can't have parameters. */
  executeSql(sql: string): Promise<void>
  executeStatement(sql: string, values?: Values): Promise<StatementResult>
  /** Runs SQL statements in order. A page sends them to its Node process as one message. When one fails, the earlier ones aren't undone. */
  executeStatements(statements: Statement[]): Promise<StatementResult[]>
  /** Runs a query and returns each row as a record with the column names as keys. */
  readStatement(sql: string, values?: Values): Promise<SqlRecord[]>
  /** Runs a query and returns each row as a list of values, in the order of the query's columns. */
  repositoryReadStatement(sql: string, values?: Values): Promise<SqlValue[][]>
  /**
   * Runs `work` in a transaction and commits it, or rolls back when `work` fails. No other process can write to the database meanwhile.
   * Only statements that use the connection passed to `work` belong to the transaction; all others wait for its end.
   */
  transaction<T>(work: (connection: DbConnection) => Promise<T>, hooks?: TransactionHooks): Promise<T>
  /** True if this connection belongs to an open transaction, which has passed it to its `work`. */
  readonly isTransaction: boolean
  /** Calls the function `notice` once the transaction's changes are committed, or at once when there's no transaction. */
  whenCommitted(notice: () => Promise<void>): Promise<void>
}

export interface TransactionHooks {
  /** Called before the transaction is committed. If it fails, the transaction is rolled back. */
  beforeCommit?(): unknown
  afterCommit?(): unknown
}

/**
 * The connections to the two databases: the first has the member's data, the second the reference data that is shipped with the
 * application.
 */
export const IDbConnection: NamedToken<DbConnection> = token('IDbConnection')
export const IEmbeddedDbConnection: NamedToken<DbConnection> = token('IEmbeddedDbConnection')

class Connection implements DbConnection {
  readonly #notices: (() => Promise<void>)[] = []

  constructor(
    private readonly file: () => Promise<SqliteFile>,
    private readonly tx?: string,
  ) {}

  get isTransaction() {
    return this.tx !== undefined
  }

  executeSql(sql: string) {
    return this.#on('executeSql', sql, (file) => file.script(sql, this.tx))
  }

  async executeStatement(sql: string, values?: Values) {
    return (await this.executeStatements([{ sql, values }]))[0]!
  }

  executeStatements(statements: Statement[]) {
    return this.#on('executeStatement', statements[0]?.sql, (file) => file.run(statements, this.tx))
  }

  readStatement(sql: string, values?: Values) {
    return this.#on('readStatement', sql, (file) => file.read({ sql, values }, 'records', this.tx))
  }

  repositoryReadStatement(sql: string, values?: Values) {
    return this.#on('readStatement', sql, (file) => file.read({ sql, values }, 'lists', this.tx))
  }

  async transaction<T>(work: (connection: DbConnection) => Promise<T>, hooks: TransactionHooks = {}): Promise<T> {
    if (this.tx) throw new Error('A transaction is already open. Use its connection for what belongs to it')
    const file = await this.file()
    const tx = await file.begin()
    const inside = new Connection(async () => file, tx)
    let result: T
    try {
      result = await work(inside)
      await hooks.beforeCommit?.()
    } catch (error) {
      await file.end(tx, 'rollback').catch((failure) => {
        throw Object.assign(failure, { cause: error })
      })
      throw error
    }
    await file.end(tx, 'commit')
    for (const notice of inside.#notices) await notice()
    await hooks.afterCommit?.()
    return result
  }

  async whenCommitted(notice: () => Promise<void>) {
    if (this.isTransaction) this.#notices.push(notice)
    else await notice()
  }

  /**
   * Runs an operation of the database. A failure is logged with the SQL text, but without the parameters, because they may contain the
   * member's data.
   */
  async #on<T>(operation: string, sql: string | undefined, run: (file: SqliteFile) => Promise<T>): Promise<T> {
    try {
      return await run(await this.file())
    } catch (error) {
      console.error(`DesktopDbConnection.${operation}`, error, sql)
      throw error
    }
  }
}

/** A connection that opens the database file at the first use, and again at the first use after `close`. */
export class DesktopDbConnection extends Connection {
  #file?: Promise<SqliteFile>

  /**
   * `open` returns an open database file, for example `() => machine.sqlite('container.sqlite')`. The file must exist: it isn't created
   * here.
   */
  constructor(open: () => Promise<SqliteFile>) {
    super(
      () =>
        (this.#file ??= open().catch((error) => {
          this.forget()
          throw error
        })),
    )
  }

  async close(): Promise<void> {
    const file = this.#file
    this.forget()
    await (await file)?.close()
  }

  protected forget() {
    this.#file = undefined
  }
}
