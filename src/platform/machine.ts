import type { HttpTransport } from '../api/http/transport'
import type { Beats } from './node/beat'
import type { Cipher } from './node/cipher'
import type { Computer } from './node/computer'
import type { Connections } from './node/connections'
import type { Files } from './node/files'

/** What a value of a database may be. Whole numbers are stored as integers, others as reals. */
export type SqlValue = null | number | string | Uint8Array

export interface Statement {
  sql: string
  values?: readonly (SqlValue | boolean | undefined)[]
}

export type SqlRecord = Record<string, SqlValue>

export interface StatementResult {
  /** The row id of the last insert on this file: it names the new row only if this statement inserted one. */
  insertId: number
  rowsAffected: number
}

/** An open SQLite file. `tx` names the transaction that a statement belongs to; others wait for its end. */
export interface SqliteFile {
  script(sql: string, tx?: string): Promise<void>
  run(statements: Statement[], tx?: string): Promise<StatementResult[]>
  read(statement: Statement, rows: 'lists', tx?: string): Promise<SqlValue[][]>
  read(statement: Statement, rows: 'records', tx?: string): Promise<SqlRecord[]>
  begin(): Promise<string>
  end(tx: string, how: 'commit' | 'rollback'): Promise<void>
  close(): Promise<void>
}

/** What a window can do with the computer it runs on, in a page as in a plain Node process. */
export interface Machine {
  readonly role: string
  readonly args: readonly string[]
  /** Numbers the loads of all windows: a reloaded page is another document. */
  readonly document: number
  /** What the main process answers while the document starts, by name. */
  readonly atStart: Readonly<Record<string, any>>
  send(channel: string, ...args: unknown[]): void
  invoke(channel: string, ...args: unknown[]): Promise<any>
  /** Answers a function that ends the listening. */
  on(channel: string, listener: (...args: any[]) => void): () => void
  /** Small texts that every process sees and that outlast the application. */
  readonly store: { get(key: string): string | undefined; set(key: string, value?: string): void }
  readonly computer: Computer
  readonly files: Files
  readonly cipher: Cipher
  readonly http: HttpTransport
  readonly connections: Connections
  readonly beats: Beats
  /** Opens a file that exists. */
  sqlite(path: string): Promise<SqliteFile>
}

/** Set by the program that starts the process, before it loads anything that uses it. */
export let machine: Machine

export function useMachine(given: Machine) {
  machine = given
}
