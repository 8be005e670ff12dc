import { mainLease, TransactionLockQueue } from '../main/lease/transaction-lock-queue'
import { ordinaryMigrations } from './migrations'
import { MigrationRunner } from './migrations/runner'
import { createTestConnection, NodeDbConnection } from './node-connection'
import type { Keyed } from './repository'
import { startingSchema } from './seed/schema'
import type { TableShape } from './shapes'

/** Creates an empty database in memory for tests, with the same tables as a member's. */
export async function createTestDatabase(): Promise<NodeDbConnection> {
  const connection = new NodeDbConnection(() => ':memory:', mainLease(new TransactionLockQueue()))
  connection.supplyConnection(createTestConnection())
  connection.db.exec(startingSchema)
  const fail = (line: string) => {
    throw new Error(line)
  }
  const services: any = { failedArchives: { purgeFailedLogArchives: async () => {} } }
  const runner = new MigrationRunner(ordinaryMigrations(services), [], { logWithIndexing: fail, logWithoutIndexing: () => {} })
  await runner.executePendingMigrations(connection, true)
  return connection
}

/** Creates a row for tests that belongs to member 7 and has a valid value in every column. */
export function sampleRow(connection: NodeDbConnection, { tableName, columnsArray }: TableShape): Keyed {
  const declared = connection.db.prepare('SELECT name, type FROM pragma_table_info(?)').all(tableName) as { name: string; type: string }[]
  const types = new Map(declared.map(({ name, type }) => [name, type]))
  const values = columnsArray.map(({ columnName, propertyName, converter }) => {
    const type = types.get(columnName)
    if (type === undefined) throw new Error(`${tableName} has no column ${columnName}`)
    if (propertyName === 'memberId') return [propertyName, 7]
    if (converter) return [propertyName, converter.to(1000)]
    return [propertyName, /char|text/i.test(type) ? `a ${columnName} of ${tableName}` : 1000]
  })
  return Object.fromEntries(values)
}
