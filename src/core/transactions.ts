import type { Machine } from '../platform/machine'
import { callMain } from './window-calls'

/** The methods of a database connection that transactions need; those of better-sqlite3 fit. */
export interface TransactionDb {
  readonly open: boolean
  readonly inTransaction: boolean
  exec(sql: string): unknown
  close(): unknown
}

/** A lock between all processes: only one transaction at a time may write. */
export interface WriteLease {
  /** Waits for all earlier requests and resolves to the id of the lease. */
  acquire(): Promise<string>
  /** Resolves to false when this lease isn't held any more. */
  release(lease: string): Promise<boolean>
}

export interface TransactionHooks {
  beforeCommit?(): void
  afterCommit?(): void
}

/** The lease for a document's Node process. When the document ends, the main process releases its leases. */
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
 * Runs `work` in a transaction while no other process can write one. `work` must not wait for another transaction of the same process: that
 * one would wait for this lease, so neither would ever end.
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
    // IMMEDIATE takes the write lock at once. A transaction that begins with reading would fail if another process wrote meanwhile.
    db.exec('BEGIN IMMEDIATE TRANSACTION')
    const done = await work()
    hooks.beforeCommit?.()
    db.exec('COMMIT TRANSACTION')
    hooks.afterCommit?.()
    return done
  })
  if (isStuck()) await attempt('rollback', () => db.exec('ROLLBACK TRANSACTION'))
  if (isStuck()) await attempt('close', () => db.close())
  // Keep the lease while the connection is still inside its transaction: no other process could write anyway.
  if (!isStuck())
    await attempt('release', async () => {
      if (!(await leases.release(lease))) throw new Error('Transaction lease was not active')
    })

  if (failures.length > 1) throw new TransactionPhasesError(failures)
  if (failures[0]) throw failures[0].error
  return result as T
}
