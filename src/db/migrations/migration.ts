import type { DbConnection } from '../connection'

export enum MigrationKind {
  Both = 0,
  DesktopOnly = 1,
  MobileOnly = 2,
}

/** A change that every database of an earlier release goes through once. Released ones are never edited or renamed. */
export interface Migration {
  readonly kind: MigrationKind
  /** Orders the migrations and, with the name, tells them apart. By rule the milliseconds of the day it was written. */
  readonly timestamp: number
  readonly name: string
  /** `progress` takes a short line for whoever waits. */
  up(connection: DbConnection, progress: (text: string) => void): Promise<void>
}

/** Runs all statements or none, so that one that failed half-way can run again. */
export const statements = (timestamp: number, name: string, ...sql: string[]): Migration => ({
  kind: MigrationKind.Both,
  timestamp,
  name,
  up: (connection) => connection.transaction((transaction) => transaction.executeSql(sql.join(';\n'))),
})

export const addColumns = (table: string, ...columns: string[]) => columns.map((column) => `ALTER TABLE ${table} ADD COLUMN ${column}`)

/**
 * Gives a table another form and keeps its rows. `sources` says what fills a column, where that isn't the old column of the
 * same name. The table's indexes go with the old form.
 */
export function rebuild(table: string, definition: string, sources: Record<string, string> = {}, rows = ''): string[] {
  const columns = columnNames(definition)
  return [
    `DROP TABLE IF EXISTS ${table}_New`,
    `CREATE TABLE ${table}_New (${definition})`,
    `INSERT INTO ${table}_New (${columns.join(', ')}) SELECT ${columns.map((column) => sources[column] ?? column).join(', ')} FROM ${table} ${rows}`,
    `DROP TABLE ${table}`,
    `ALTER TABLE ${table}_New RENAME TO ${table}`,
  ]
}

export const columnNames = (definition: string): string[] =>
  definition
    .replace(/,\s*PRIMARY KEY.*/s, '')
    .split(',')
    .map((column) => column.trim().split(/\s/)[0]!)

/** For migrations that may have stopped half-way in an earlier release. */
export async function addMissingColumns(connection: DbConnection, table: string, ...columns: string[]) {
  const present = (await connection.readStatement(`PRAGMA table_info(${table})`)).map(({ name }) => name)
  const missing = columns.filter((column) => !present.includes(columnNames(column)[0]!))
  if (missing.length) await connection.transaction((transaction) => transaction.executeSql(addColumns(table, ...missing).join(';\n')))
}

/**
 * Sync fetches a row again when the web service has it with a later time, in whole seconds. Stored times are whole seconds
 * in ticks of 100 ns, so taking off any part of a second is enough.
 */
export const refetch = (table: string, ticks: number, where = 'TRUE') => `UPDATE ${table} SET updated = updated - ${ticks} WHERE ${where}`
