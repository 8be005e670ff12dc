import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import Database from 'better-sqlite3'

export interface Row {
  id: number | string
  /** Time at which the row was last changed, by the service's clock. */
  updated: string
  [key: string]: any
}

/** A range of days that includes both ends. */
export interface Range {
  start: string
  end: string
}

/** The member id under which rows are stored that all members can read. No member has this id. */
export const everybody = 1

/**
 * Stores all data of the web service in one SQLite file. Of a deleted row, the id and the time stay. So it can be told from a row that
 * never existed, and a new row with the same id gets a later time.
 */
export class Store {
  readonly #db: Database.Database

  /** The folder for the database. Without one the database is only in memory. */
  constructor(
    folder: string | undefined,
    private readonly now: () => number,
  ) {
    if (folder) mkdirSync(folder, { recursive: true })
    this.#db = new Database(folder ? join(folder, 'web-service.sqlite') : ':memory:')
    this.#db.pragma('journal_mode = WAL')
    // The ids of some kinds of rows are numbers, those of others texts. A column of the type NUMERIC stores both, and finds 12 when asked
    // for '12'.
    this.#db.exec(`
      CREATE TABLE IF NOT EXISTS account (id INTEGER PRIMARY KEY, username TEXT NOT NULL UNIQUE COLLATE NOCASE, password TEXT NOT NULL);
      CREATE TABLE IF NOT EXISTS session (key TEXT PRIMARY KEY, member INTEGER NOT NULL);
      CREATE TABLE IF NOT EXISTS record (
        collection TEXT, member INTEGER, id NUMERIC, updated TEXT NOT NULL, date TEXT, content TEXT,
        PRIMARY KEY (collection, member, id)
      );
      CREATE TABLE IF NOT EXISTS block (member INTEGER, file TEXT, number INTEGER, content BLOB, PRIMARY KEY (member, file, number));
      CREATE TABLE IF NOT EXISTS answered (member INTEGER, request TEXT, answer TEXT, PRIMARY KEY (member, request));
    `)
  }

  /** The current time by the service's clock, which may be set ahead. */
  get time(): string {
    return new Date(this.now()).toISOString()
  }

  /** Ids and times of change of the rows that the member may read. With a range, only rows whose day is within it. */
  stubs(collection: string, member: number, range?: Range): Pick<Row, 'id' | 'updated'>[] {
    return this.#all(
      `SELECT id, updated FROM record WHERE collection = ? AND member IN (${everybody}, ?) AND content IS NOT NULL
       AND (? IS NULL OR date BETWEEN ? AND ?) ORDER BY id`,
      [collection, member, range?.start ?? null, range?.start ?? null, range?.end ?? null],
    )
  }

  read(collection: string, member: number, ids: readonly (number | string)[]): Row[] {
    return this.#all<{ id: number | string; updated: string; content: string }>(
      `SELECT id, updated, content FROM record WHERE collection = ? AND member IN (${everybody}, ?) AND content IS NOT NULL
       AND id IN (SELECT value FROM json_each(?)) ORDER BY id`,
      [collection, member, JSON.stringify(ids)],
    ).map(({ id, updated, content }) => ({ ...JSON.parse(content), id, updated }))
  }

  all(collection: string, member: number, range?: Range): Row[] {
    const ids = this.stubs(collection, member, range).map(({ id }) => id)
    return this.read(collection, member, ids)
  }

  one(collection: string, member: number, id: number | string): Row | undefined {
    return this.read(collection, member, [id])[0]
  }

  /**
   * Stores a member's row with the current time, which is at least one second after the row's previous time, as applications compare whole
   * seconds.
   */
  write<T extends { id: number | string }>(collection: string, member: number, row: T): T & Row {
    const last = this.#last(collection, member, row.id)
    return this.keep(collection, member, { ...row, updated: new Date(Math.max(this.now(), last + 1000)).toISOString() })
  }

  /** Stores a row unchanged, with the time of change that it already has. */
  keep<T extends Row>(collection: string, member: number, row: T): T {
    const { id, updated, ...content } = row
    const date = row.dateTime ?? row.date ?? null
    this.#run('INSERT OR REPLACE INTO record VALUES (?, ?, ?, ?, ?, ?)', [
      collection,
      member,
      id,
      updated,
      date && new Date(date).toISOString(),
      JSON.stringify(content),
    ])
    return row
  }

  /** Deletes a row. Returns whether it existed. */
  remove(collection: string, member: number, id: number | string): boolean {
    const updated = new Date(Math.max(this.now(), this.#last(collection, member, id) + 1000)).toISOString()
    const sql = `UPDATE record SET content = NULL, updated = ? WHERE collection = ? AND member = ? AND id = ? AND content IS NOT NULL`
    return this.#run(sql, [updated, collection, member, id]).changes > 0
  }

  wasRemoved(collection: string, member: number, id: number | string): boolean {
    const sql = 'SELECT 1 FROM record WHERE collection = ? AND member = ? AND id = ? AND content IS NULL'
    return this.#all(sql, [collection, member, id]).length > 0
  }

  /** Replaces all rows of one kind that every member can read, such as workouts. */
  publish(collection: string, rows: readonly Row[]) {
    this.#run('DELETE FROM record WHERE collection = ? AND member = ?', [collection, everybody])
    for (const row of rows) this.keep(collection, everybody, row)
  }

  /** Runs `work` in a single database transaction, which is also much faster for many rows. */
  together<T>(work: () => T): T {
    return this.#db.transaction(work)()
  }

  members(): number[] {
    return this.#all<{ id: number }>('SELECT id FROM account', []).map(({ id }) => id)
  }

  account(username: string): { id: number; password: string } | undefined {
    return this.#all<{ id: number; password: string }>('SELECT id, password FROM account WHERE username = ?', [username])[0]
  }

  /** Finds members with this user name or e-mail address. The one with the user name comes first. */
  accountsCalled(name: string): { id: number; password: string }[] {
    if (!name) return []
    return this.#all(
      `SELECT id, password FROM account WHERE username = ? OR id IN (
         SELECT member FROM record WHERE collection = 'member' AND content ->> '$.email' = ? COLLATE NOCASE
       ) ORDER BY username <> ?`,
      [name, name, name],
    )
  }

  saveAccount(username: string, password: string) {
    // Ids of members begin at 1001, as lower ones are used for data of all members.
    const sql = `INSERT INTO account SELECT max(1000, coalesce(max(id), 0)) + 1, ?, ? FROM account WHERE true
      ON CONFLICT (username) DO UPDATE SET password = excluded.password`
    this.#run(sql, [username, password])
  }

  session(key: string): number | undefined {
    return this.#all<{ member: number }>('SELECT member FROM session WHERE key = ?', [key])[0]?.member
  }

  addSession(key: string, member: number) {
    this.#run('INSERT INTO session VALUES (?, ?)', [key, member])
  }

  /** The answer that a repeated request got when it was sent for the first time. */
  firstAnswer(member: number, request: string): unknown {
    const first = this.#all<{ answer: string }>('SELECT answer FROM answered WHERE member = ? AND request = ?', [member, request])[0]
    return first && JSON.parse(first.answer)
  }

  rememberAnswer(member: number, request: string, answer: unknown) {
    this.#run('INSERT INTO answered VALUES (?, ?, ?)', [member, request, JSON.stringify(answer)])
  }

  addBlock(member: number, file: string, number: number, content: Uint8Array) {
    this.#run('INSERT OR REPLACE INTO block VALUES (?, ?, ?, ?)', [member, file, number, content])
  }

  /** The parts of an uploaded file that have arrived, in their order. */
  blocks(member: number, file: string): { number: number; content: Buffer }[] {
    return this.#all('SELECT number, content FROM block WHERE member = ? AND file = ? ORDER BY number', [member, file])
  }

  close() {
    this.#db.close()
  }

  #last(collection: string, member: number, id: number | string): number {
    const sql = 'SELECT updated FROM record WHERE collection = ? AND member = ? AND id = ?'
    const last = this.#all<{ updated: string }>(sql, [collection, member, id])[0]
    return last ? Date.parse(last.updated) : 0
  }

  #all<T>(sql: string, values: unknown[]): T[] {
    return this.#db.prepare(sql).all(values) as T[]
  }

  #run(sql: string, values: unknown[]) {
    return this.#db.prepare(sql).run(values)
  }
}
