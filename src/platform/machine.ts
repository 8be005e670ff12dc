import type { HttpTransport } from '../api/http/transport'
import type { Beats } from './node/beat'
import type { Cipher } from './node/cipher'
import type { Computer } from './node/computer'
import type { Connections } from './node/connections'
import type { Files } from './node/files'

/** A value that an SQLite database can hold. Whole numbers are stored as integers, others as reals. */
export type SqlValue = null | number | string | Uint8Array

export interface Statement {
  sql: string
  values?: readonly (SqlValue | boolean | undefined)[]
}

export type SqlRecord = Record<string, SqlValue>

export interface StatementResult {
  /** Id of the row that was last inserted into this database. It may come from an earlier statement, if this one inserted none. */
  insertId: number
  rowsAffected: number
}

/**
 * An open SQLite database. `tx` names the transaction to which a statement belongs. Statements without it wait until the current
 * transaction ends.
 */
export interface SqliteFile {
  script(sql: string, tx?: string): Promise<void>
  run(statements: Statement[], tx?: string): Promise<StatementResult[]>
  read(statement: Statement, rows: 'lists', tx?: string): Promise<SqlValue[][]>
  read(statement: Statement, rows: 'records', tx?: string): Promise<SqlRecord[]>
  begin(): Promise<string>
  end(tx: string, how: 'commit' | 'rollback'): Promise<void>
  close(): Promise<void>
}

/** What code can do with the computer, and how it reaches the main process. Web pages and Node processes have the same functions. */
export interface Machine {
  readonly role: string
  readonly args: readonly string[]
  /** Number of this document. Each load of a window is a new document, so a reload changes the number. */
  readonly document: number
  /** Values that the main process gave this document at its start, by the name under which `Ipc.atStart` provides them. */
  readonly atStart: Readonly<Record<string, any>>
  send(channel: string, ...args: unknown[]): void
  invoke(channel: string, ...args: unknown[]): Promise<any>
  /** Calls `listener` for each message of the main process on this channel. Returns a function that removes the listener. */
  on(channel: string, listener: (...args: any[]) => void): () => void
  /** Short texts by a key, such as the chosen theme. All processes share them, and they are kept when the application ends. */
  readonly store: { get(key: string): string | undefined; set(key: string, value?: string): void }
  readonly computer: Computer
  readonly files: Files
  readonly cipher: Cipher
  readonly http: HttpTransport
  readonly connections: Connections
  readonly beats: Beats
  /** Opens an existing SQLite file. */
  sqlite(path: string): Promise<SqliteFile>
}

/**
 * What code in this process can do with the computer. The program that starts the process sets it before it loads anything that uses it.
 */
export let machine: Machine

export function useMachine(given: Machine) {
  machine = given
}
