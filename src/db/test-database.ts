import { ordinaryMigrations } from './migrations'
import { MigrationRunner } from './migrations/runner'
import { createTestConnection, NodeDbConnection } from './node-connection'
import { startingSchema } from './seed/schema'

/** For tests: an empty member database in memory, with every table as the newest migration leaves it. */
export async function createTestDatabase(): Promise<NodeDbConnection> {
  const connection = new NodeDbConnection(() => ':memory:', { acquire: async () => 'lease', release: async () => true })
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
