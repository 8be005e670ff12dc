import type Database from 'better-sqlite3'
import type { WriteLease } from '../core/transactions'
import { DesktopDbConnection } from './connection'
import { OpenSqliteFile, openDatabase } from './sqlite'

/** The connection of a Node process, where the open database can be had and exchanged. Start-up and migrations do so. */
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

  /** Uses this database from now on, without closing the one before. Without one, the next use opens the file again. */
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

/** For whoever needs a file for a while and closes it again. It must exist. */
export function createConnection(path: string): Database.Database {
  hasOpenedFile = true
  return openDatabase(path)
}

/** An empty database in memory. */
export function createTestConnection(): Database.Database {
  if (hasOpenedFile) {
    throw new Error(
      "We've hit an issue where database tests end up accidentally loading the real database, causing tests to fail when the app database doesn't exist. " +
        'It looks like this test created a connection to the app database. To fix it, add a throw to createConnection and check the callstack.',
    )
  }
  return openDatabase(':memory:')
}
