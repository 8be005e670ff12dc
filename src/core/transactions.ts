import type { Machine } from '../platform/machine'
import { callMain } from './window-calls'

/** The methods that a database connection needs for transactions; those of the library better-sqlite3 fit. */
export interface TransactionDb {
  readonly open: boolean
  readonly inTransaction: boolean
  exec(sql: string): unknown
  close(): unknown
}

/** A lock that all processes share, so that only one of them writes a transaction at a time. */
export interface WriteLease {
  /** Waits until the lock is free and all earlier requests have had it. Resolves to an id with which to release it. */
  acquire(): Promise<string>
  /** Releases the lock. Resolves to false when it wasn't held any more under this id. */
  release(lease: string): Promise<boolean>
}

export interface TransactionHooks {
  beforeCommit?(): void
  afterCommit?(): void
}

/** The write lock of the database, as a document's Node process gets it. When the document ends, the main process releases its locks. */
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
 * Runs `work` in a database transaction while no other process can write one. `work` must not wait for another transaction of the same
 * process: that one would wait for the same lock, so neither would ever end.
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
    // IMMEDIATE takes SQLite's write lock at once. A transaction that begins with reading would fail if another process wrote meanwhile.
    db.exec('BEGIN IMMEDIATE TRANSACTION')
    const done = await work()
    hooks.beforeCommit?.()
    db.exec('COMMIT TRANSACTION')
    hooks.afterCommit?.()
    return done
  })
  if (isStuck()) await attempt('rollback', () => db.exec('ROLLBACK TRANSACTION'))
  if (isStuck()) await attempt('close', () => db.close())
  // Keep the lock while the connection is still inside its transaction: no other process could write anyway.
  if (!isStuck())
    await attempt('release', async () => {
      if (!(await leases.release(lease))) throw new Error('Transaction lease was not active')
    })

  if (failures.length > 1) throw new TransactionPhasesError(failures)
  if (failures[0]) throw failures[0].error
  return result as T
}
