import { afterAll, beforeAll } from 'vitest'
import type { Service } from '../core/services'
import { IDbConnection } from '../db/connection'
import type { SqlValue } from '../platform/machine'
import type { RunContext, SyncSettings } from './actions/run'
import type { SyncContext } from './actions/unit'
import { never, SyncComputer, type SyncProcess } from './test-computer'

/** For all tests in a file: a simulated computer, and a member who is signed in at the simulated web service. */
export function deskForTests(service: () => { readonly url: string }) {
  let computer: SyncComputer
  let worker: SyncProcess
  beforeAll(async () => {
    computer = await SyncComputer.start(service().url)
    worker = computer.startProcess()
  })
  afterAll(() => {
    worker.kill()
    computer.remove()
  })
  return {
    folder: () => computer.folder,
    startRun: (settings?: Partial<SyncSettings>, extra?: readonly Service[]): Promise<RunContext> =>
      worker.startRun('demo', 'ride-on', settings, extra),
    /** Runs one step of a sync job, and answers the lines that it logged. If it failed, the last line is its error. */
    async sync(make: (context: RunContext) => SyncContext, settings?: Partial<SyncSettings>): Promise<string[]> {
      worker.lines.length = 0
      const unit = make(await worker.startRun('demo', 'ride-on', settings))
      await unit.execute(never).catch((error) => worker.lines.push(`Failed: ${error.message}`))
      return [...worker.lines]
    },
    /** Reads rows directly from the database. */
    sql: (sql: string, ...values: SqlValue[]) => worker.services.get(IDbConnection).readStatement(sql, values),
    change: (sql: string, ...values: SqlValue[]) => worker.services.get(IDbConnection).executeStatement(sql, values),
  }
}
