import { randomUUID } from 'node:crypto'
import type { WriteLease } from '../../core/transactions'

interface Waiter {
  owner: object
  lease: string
  grant(lease: string): void
  refuse(error: Error): void
}

/**
 * Gives the right to write to one owner at a time, in the order of their requests. An owner that asks again while it holds the lock waits
 * until it has released it.
 */
export class TransactionLockQueue {
  #active?: Waiter
  #pending: Waiter[] = []
  readonly #retired = new WeakSet<object>()

  /** Resolves with a lease when it's the owner's turn. Rejects if the owner is retired before that. */
  aquireTransactionLock(owner: object): Promise<string> {
    return new Promise((grant, refuse) => {
      if (this.#retired.has(owner)) return refuse(retired())
      this.#pending.push({ owner, lease: randomUUID(), grant, refuse })
      this.#advance()
    })
  }

  /** False, with nothing changed, unless the owner holds the lock with this lease. */
  releaseTransactionLock(owner: object, lease: string): boolean {
    if (this.#active?.owner !== owner || this.#active.lease !== lease) return false
    this.#active = undefined
    this.#advance()
    return true
  }

  /** Whether the owner holds the write lock or waits for it. */
  hasOwner(owner: object): boolean {
    return this.#active?.owner === owner || this.#pending.some((waiter) => waiter.owner === owner)
  }

  /** Releases the lock of an owner that is gone, and refuses its later requests. */
  retireOwner(owner: object) {
    this.#retired.add(owner)
    const refused = this.#pending.filter((waiter) => waiter.owner === owner)
    this.#pending = this.#pending.filter((waiter) => waiter.owner !== owner)
    for (const waiter of refused) waiter.refuse(retired())
    if (this.#active?.owner === owner) this.#active = undefined
    this.#advance()
  }

  #advance() {
    if (this.#active) return
    this.#active = this.#pending.shift()
    this.#active?.grant(this.#active.lease)
  }
}

const retired = () => new Error('Transaction owner retired')

/** Lease for the main process, which is a single owner: its transactions wait for each other and for those of documents. */
export function mainLease(queue: TransactionLockQueue): WriteLease {
  const mainTransactionOwner = {}
  return {
    acquire: () => queue.aquireTransactionLock(mainTransactionOwner),
    release: async (lease) => queue.releaseTransactionLock(mainTransactionOwner, lease),
  }
}
