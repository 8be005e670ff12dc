import { randomUUID } from 'node:crypto'
import { setTimeout as delay } from 'node:timers/promises'
import Database from 'better-sqlite3'
import { documentTransaction, type TransactionDb, type WriteLease } from '../core/transactions'
import type { SqliteFile, Statement, StatementResult } from '../platform/machine'

/** Opens an existing database file in a Node process. ":memory:" creates a new database that only this process can use. */
export function openSqlite(path: string, leases: WriteLease, waits?: Waits): SqliteFile {
  return new OpenSqliteFile(openDatabase(path), leases, waits)
}

export function openDatabase(path: string): Database.Database {
  const db = new Database(path, { fileMustExist: true, timeout: defaultWaits.busy })
  try {
    // The SQLite library turns foreign keys on. Turn them off, because the web service sends rows in any order.
    db.pragma('foreign_keys = OFF')
    // With the SQLite library's default, a power failure could lose the last seconds of changes.
    db.pragma('synchronous = FULL')
    return db
  } catch (error) {
    db.close()
    throw error
  }
}

/**
 * Switches the database file to a write-ahead log, so that reading and writing don't block each other. No other process may have the file
 * open yet. Where processes can't share memory through a file, as on some network drives, the old kind of journal is used.
 */
export function chooseJournal(path: string) {
  const change = (...pragmas: string[]) => {
    const db = new Database(path, { fileMustExist: true, timeout: defaultWaits.busy })
    try {
      for (const pragma of pragmas) db.pragma(pragma)
      db.prepare('SELECT COUNT(*) FROM sqlite_master').get()
    } finally {
      db.close()
    }
  }
  try {
    change('journal_mode = WAL')
  } catch (error: any) {
    if (error.code?.startsWith('SQLITE_IOERR_SHM')) change('locking_mode = EXCLUSIVE', 'journal_mode = DELETE')
    // Another program is reading the database file, so its journal can't be changed now. The next start tries again.
    else if (error.code !== 'SQLITE_BUSY') throw error
  }
}

/** Timeouts in milliseconds. */
export interface Waits {
  /** How long a statement is tried again while another process writes to the database. */
  busy: number
  /** How long a statement waits for an open transaction that runs no statements. */
  idle: number
}
const defaultWaits: Waits = { busy: 5_000, idle: 15_000 }

export class OpenSqliteFile implements SqliteFile {
  #transaction?: OpenTransaction
  /** The end of the queue of statements that belong to no transaction. Each waits for the previous one, so that their order is kept. */
  #line: Promise<unknown> = Promise.resolve()
  #busyTime?: number
  /** Whether `close` was called. From then on, no transaction begins, and an open one writes nothing more. */
  #isClosing = false
  readonly #db: Database.Database
  readonly #leases: WriteLease
  readonly #waits: Waits

  readonly #executor: TransactionDb

  constructor(db: Database.Database, leases: WriteLease, waits = defaultWaits) {
    this.#db = db
    this.#executor = {
      get open() {
        return db.open
      },
      get inTransaction() {
        return db.inTransaction
      },
      exec: (sql) => this.#execute(sql),
      close: () => db.close(),
    }
    this.#leases = leases
    this.#waits = waits
  }

  script(sql: string, tx?: string): Promise<void> {
    // A text with several SQL statements can't be tried again like a single one, because a part of it may already be done.
    return this.#turn(tx, () => this.#execute(sql))
  }

  run(statements: Statement[], tx?: string): Promise<StatementResult[]> {
    const results: StatementResult[] = []
    return this.#turn(tx, () => {
      let prepared: Database.Statement | undefined
      // After a failure because another process writes, the next attempt continues with the statement that failed.
      for (const { sql, values } of statements.slice(results.length)) {
        if (prepared?.source !== sql) prepared = this.#db.prepare(sql)
        const { changes, lastInsertRowid } = prepared.run(bound(values))
        results.push({ insertId: Number(lastInsertRowid), rowsAffected: changes })
      }
      return results
    })
  }

  read({ sql, values }: Statement, rows: 'lists' | 'records', tx?: string): Promise<any> {
    return this.#turn(tx, () =>
      this.#db
        .prepare(sql)
        .raw(rows === 'lists')
        .all(bound(values)),
    )
  }

  async begin(): Promise<string> {
    while (this.#transaction) await this.#endOf(this.#transaction)
    return new Promise<string>((begun, refused) => {
      const transaction = new OpenTransaction()
      const work = () => {
        if (this.#isClosing) throw new Error('Database not open')
        this.#transaction = transaction
        transaction.lastUsed = Date.now()
        begun(transaction.id)
        return transaction.work
      }
      transaction.done = documentTransaction(this.#executor, this.#leases, work).finally(() => {
        if (this.#transaction === transaction) this.#transaction = undefined
      })
      transaction.done.catch(refused)
    })
  }

  async end(tx: string, how: 'commit' | 'rollback') {
    const transaction = this.#own(tx)
    const asked = new Error('Rolled back')
    transaction.isEnding = true
    if (how === 'commit') transaction.commit()
    else transaction.rollback(asked)
    await transaction.done.catch((error) => {
      if (error !== asked) throw error
    })
  }

  async close() {
    this.#isClosing = true
    const transaction = this.#transaction
    transaction?.rollback(new Error('Database not open'))
    await transaction?.done.catch(() => {})
    await this.#line
    this.#db.close()
  }

  #turn<T>(tx: string | undefined, job: () => T): Promise<T> {
    if (tx) return this.#inside(tx, job)
    const turn = this.#line.then(() => this.#outside(job))
    this.#line = turn.catch(() => {})
    return turn
  }

  async #inside<T>(tx: string, job: () => T): Promise<T> {
    this.#own(tx).lastUsed = Date.now()
    return job()
  }

  /**
   * Runs a job that belongs to no transaction. While another process writes to the database, it's tried again every 10 ms: SQLite's own
   * waiting would block this whole thread.
   */
  async #outside<T>(job: () => T): Promise<T> {
    let start = Date.now()
    while (true) {
      while (this.#transaction) {
        await this.#endOf(this.#transaction)
        start = Date.now()
      }
      if (!this.#db.open) throw new Error('Database not open')
      this.#setBusyTime(0)
      try {
        return job()
      } catch (error: any) {
        if (!error.code?.startsWith('SQLITE_BUSY') || Date.now() - start > this.#waits.busy) throw error
      }
      await delay(10)
    }
  }

  #execute(sql: string) {
    this.#setBusyTime(this.#waits.busy)
    this.#db.exec(sql)
  }

  /**
   * Sets how long SQLite itself waits for other processes, which blocks the whole thread. The value is remembered, because setting it takes
   * as long as a small query.
   */
  #setBusyTime(time: number) {
    if (time !== this.#busyTime) this.#db.pragma(`busy_timeout = ${time}`)
    this.#busyTime = time
  }

  async #endOf(transaction: OpenTransaction) {
    const left = transaction.lastUsed + this.#waits.idle - Date.now()
    if (left <= 0) {
      throw new Error(
        `Nothing has happened for ${this.#waits.idle / 1000} s in the transaction that this waits for. If it waits for this in turn, ` +
          'use the connection that the transaction hands to its work',
      )
    }
    await Promise.race([transaction.done.catch(() => {}), delay(left, undefined, { ref: false })])
  }

  #own(tx: string): OpenTransaction {
    const transaction = this.#transaction
    if (this.#isClosing || transaction?.id !== tx || transaction.isEnding) throw new Error('This transaction has ended')
    return transaction
  }
}

class OpenTransaction {
  readonly id = randomUUID() as string
  lastUsed = 0
  isEnding = false
  commit!: () => void
  rollback!: (reason: Error) => void
  /** A promise that is pending from the start of the transaction to its commit or rollback. */
  readonly work = new Promise<void>((commit, rollback) => Object.assign(this, { commit, rollback }))
  /** A promise that resolves after the transaction's commit and rejects after a rollback. */
  done!: Promise<unknown>
}

/**
 * Converts the parameters of a statement for SQLite. Whole numbers become BigInt, because the library passes numbers as REAL, which a TEXT
 * column would store as "42.0".
 */
function bound(values: Statement['values'] = []) {
  return values.map((value) => {
    if (typeof value === 'boolean') return value ? 1n : 0n
    return Number.isInteger(value) && Math.abs(value as number) < 2 ** 63 ? BigInt(value as number) : (value ?? null)
  })
}
