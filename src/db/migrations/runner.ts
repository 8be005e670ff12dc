import { describeError } from '../../core/logging/errors'
import type { TaggedLogger } from '../../core/logging/tagged-logger'
import { SimpleEmitter } from '../../core/simple-emitter'
import type { DbConnection } from '../connection'
import { type Migration, MigrationKind } from './migration'

export interface ExecutedMigration {
  id: number
  timestamp: number
  name: string
}

/** Brings a database up to date by the migrations that it has not recorded. */
export class MigrationRunner {
  #tag = 'Default Database'
  readonly #progress = new SimpleEmitter<string>()

  /** Of migrations with the same timestamp, the first one listed runs first. Imports run after all others. */
  constructor(
    private readonly migrations: readonly Migration[],
    private readonly imports: readonly Migration[],
    private readonly log: Pick<TaggedLogger, 'logWithIndexing' | 'logWithoutIndexing'>,
  ) {}

  /** Names the database in log lines from now on. */
  setLogTag(tag = 'Default Database') {
    this.#tag = tag
  }

  /** Answers a function that ends the subscription. */
  subscribeToUpdates(listener: (text: string) => void): () => void {
    return this.#progress.subscribe(listener)
  }

  async createMigrationsTableIfNotExists(connection: DbConnection) {
    await connection.executeSql(
      'CREATE TABLE IF NOT EXISTS Migration (id INTEGER PRIMARY KEY AUTOINCREMENT, timestamp BIGINT, name VARCHAR)',
    )
  }

  async getExecutedMigrations(connection: DbConnection): Promise<ExecutedMigration[]> {
    await this.createMigrationsTableIfNotExists(connection)
    return (await connection.readStatement('SELECT id, timestamp, name FROM Migration')) as unknown as ExecutedMigration[]
  }

  async anyPendingMigrations(connection: DbConnection): Promise<boolean> {
    return (await this.pendingMigrations(connection)).length > 0
  }

  /** In the order in which they run. `onlyBoth` leaves out what only a member's computer needs. */
  async pendingMigrations(connection: DbConnection, onlyBoth = false): Promise<Migration[]> {
    const executed = new Set((await this.getExecutedMigrations(connection)).map(identity))
    const kinds = onlyBoth ? [MigrationKind.Both] : [MigrationKind.Both, MigrationKind.DesktopOnly]
    return [this.migrations, this.imports].flatMap((list) =>
      list
        .filter((migration) => kinds.includes(migration.kind) && !executed.has(identity(migration)))
        .sort((a, b) => a.timestamp - b.timestamp),
    )
  }

  /** Never fails: a migration that does is logged and stays pending, and the next one runs. */
  async executePendingMigrations(connection: DbConnection, onlyBoth = false): Promise<void> {
    try {
      const pending = await this.pendingMigrations(connection, onlyBoth)
      if (pending.length) this.#say('Running Database Migrations...')
      for (const migration of pending) await this.#execute(migration, connection)
    } catch (error) {
      this.#complain(`Error in executePendingMigrations: ${describeError(error)}`)
    }
  }

  async #execute(migration: Migration, connection: DbConnection) {
    const { name, timestamp } = migration
    this.#say(`Running: ${name}`)
    try {
      await migration.up(connection, (text) => this.#progress.emit(text))
      await connection.executeStatement('INSERT OR REPLACE INTO Migration (timestamp, name) VALUES (?, ?)', [timestamp, name])
      this.#say(`${name} completed.`)
    } catch (error) {
      this.#complain(`Migration: ${name} - Error: ${describeError(error)}`)
    }
  }

  #say(line: string) {
    this.log.logWithoutIndexing(`${this.#tag}: ${line}`)
  }

  #complain(line: string) {
    this.log.logWithIndexing(`${this.#tag}: ${line}`)
  }
}

const identity = ({ name, timestamp }: { name: string; timestamp: number }) => `${timestamp} ${name}`
