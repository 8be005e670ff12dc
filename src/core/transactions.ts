import type { Machine } from '../platform/machine'
import { callMain } from './window-calls'

/** What a transaction needs of an open database; better-sqlite3's connections have it. */
export interface TransactionDb {
  readonly open: boolean
  readonly inTransaction: boolean
  exec(sql: string): unknown
  close(): unknown
}

/** The right to write that one transaction of all processes holds at a time. */
export interface WriteLease {
  /** Completes with the lease's identifier once all who asked earlier are done. */
  acquire(): Promise<string>
  /** False when this lease isn't held any more. */
  release(lease: string): Promise<boolean>
}

export interface TransactionHooks {
  beforeCommit?(): void
  afterCommit?(): void
}

/** For a document's Node process. The main process takes back what the document holds when it ends. */
export const documentLease = (machine: Pick<Machine, 'invoke'>): WriteLease => ({
  acquire: () => callMain(machine, 'aquire-transaction-lock'),
  release: (lease) => callMain(machine, 'release-transaction-lock', lease),
})

type Phase = 'operation' | 'rollback' | 'close' | 'release'

export class TransactionPhasesError extends Error {
  override name = 'TransactionPhasesError'

  constructor(readonly failures: { phase: Phase; error: unknown }[]) {
    super(`Transaction failed during ${failures.map(({ phase }) => phase).join(', ')}`)
  }
}

/**
 * Runs the work in a transaction of its own while no other process writes one. `work` must not wait for another
 * transaction of the same process: that one waits for the lease which this one holds.
 */
export async function documentTransaction<T>(
  db: TransactionDb,
  leases: WriteLease,
  work: () => Promise<T>,
  hooks: TransactionHooks = {},
): Promise<T> {
  if (!db.open) throw new Error('Database not open')
  const lease = await leases.acquire()
  const failures: { phase: Phase; error: unknown }[] = []
  const attempt = async <R>(phase: Phase, step: () => R) => {
    try {
      return await step()
    } catch (error) {
      failures.push({ phase, error })
    }
  }
  const isStuck = () => db.open && db.inTransaction

  const result = await attempt('operation', async () => {
    // At once, for a transaction that first reads fails when another process writes a single statement meanwhile.
    db.exec('BEGIN IMMEDIATE TRANSACTION')
    const done = await work()
    hooks.beforeCommit?.()
    db.exec('COMMIT TRANSACTION')
    hooks.afterCommit?.()
    return done
  })
  if (isStuck()) await attempt('rollback', () => db.exec('ROLLBACK TRANSACTION'))
  if (isStuck()) await attempt('close', () => db.close())
  // A connection that is still inside its transaction keeps the lease: nobody else could write anyway.
  if (!isStuck())
    await attempt('release', async () => {
      if (!(await leases.release(lease))) throw new Error('Transaction lease was not active')
    })

  if (failures.length > 1) throw new TransactionPhasesError(failures)
  if (failures[0]) throw failures[0].error
  return result as T
}
