import { type NamedToken, token } from '../core/services'
import type { SqliteFile, SqlRecord, SqlValue, Statement, StatementResult } from '../platform/machine'

type Values = Statement['values']

/** A database file, or a transaction that is open on it. The same in pages and in Node processes. */
export interface DbConnection {
  /** Runs any number of statements without values. */
  executeSql(sql: string): Promise<void>
  executeStatement(sql: string, values?: Values): Promise<StatementResult>
  /** Runs statements in order; from a page they travel as one message. Those before a failing one stay done. */
  executeStatements(statements: Statement[]): Promise<StatementResult[]>
  /** Each row is a record under the names that the query gives its columns. */
  readStatement(sql: string, values?: Values): Promise<SqlRecord[]>
  /** Each row is a list in the order of the query's columns. */
  repositoryReadStatement(sql: string, values?: Values): Promise<SqlValue[][]>
  /**
   * Runs the work under the write lease of all processes and commits when it's done, or rolls back when it fails. What
   * the work does through the connection that it's given belongs to the transaction; everything else waits for the end.
   */
  transaction<T>(work: (connection: DbConnection) => Promise<T>, hooks?: TransactionHooks): Promise<T>
  /** Is this the connection that a transaction gives to its work? */
  readonly isTransaction: boolean
  /** Runs a notice of what was written: at once, or when the transaction has been committed. */
  whenCommitted(notice: () => Promise<void>): Promise<void>
}

export interface TransactionHooks {
  /** Its failure rolls back. */
  beforeCommit?(): unknown
  afterCommit?(): unknown
}

/** The member database, and the reference rows that come with the application. */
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

  /** The console line has no values: they are the member's. */
  async #on<T>(operation: string, sql: string | undefined, run: (file: SqliteFile) => Promise<T>): Promise<T> {
    try {
      return await run(await this.file())
    } catch (error) {
      console.error(`DesktopDbConnection.${operation}`, error, sql)
      throw error
    }
  }
}

/** Opens its file at the first use, and again at the first use after `close`. */
export class DesktopDbConnection extends Connection {
  #file?: Promise<SqliteFile>

  /** `open` gives the file, such as `() => machine.sqlite('container.sqlite')`. It never creates one. */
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
