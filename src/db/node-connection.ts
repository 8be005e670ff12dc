import type Database from 'better-sqlite3'
import type { WriteLease } from '../core/transactions'
import { DesktopDbConnection } from './connection'
import { OpenSqliteFile, openDatabase } from './sqlite'

/**
 * The database connection of a Node process. The application's start and migrations can use the open database file directly and replace it.
 */
export class NodeDbConnection extends DesktopDbConnection {
  #db?: Database.Database

  constructor(
    private readonly path: () => string,
    leases: WriteLease,
  ) {
    super(async () => new OpenSqliteFile(this.db, leases))
  }

  get db(): Database.Database {
    return (this.#db ??= openDatabase(this.path()))
  }

  get isOpen(): boolean {
    return this.db.open
  }

  get inTransaction(): boolean {
    return this.db.inTransaction
  }

  /**
   * Uses this open database from now on, without closing the previous one. Called without a database, it opens the file again at the next
   * use.
   */
  supplyConnection(db?: Database.Database) {
    this.forget()
    this.#db = db
  }

  override async close() {
    await super.close()
    this.#db?.close()
    this.#db = undefined
  }
}

let hasOpenedFile = false

/** Opens an existing database file for a short time. The calling code must close it. */
export function createConnection(path: string): Database.Database {
  hasOpenedFile = true
  return openDatabase(path)
}

/** Creates an empty database in memory. */
export function createTestConnection(): Database.Database {
  if (hasOpenedFile) {
    throw new Error(
      "We've hit an issue where database tests end up accidentally loading the real database, causing tests to fail when the app database doesn't exist. " +
        'It looks like this test created a connection to the app database. To fix it, add a throw to createConnection and check the callstack.',
    )
  }
  return openDatabase(':memory:')
}
