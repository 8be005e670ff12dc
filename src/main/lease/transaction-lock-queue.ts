import { randomUUID } from 'node:crypto'
import type { WriteLease } from '../../core/transactions'

interface Waiter {
  owner: object
  lease: string
  grant(lease: string): void
  refuse(error: Error): void
}

/**
 * The write lock of the databases. One owner has it at a time, in the order of their requests. An owner that asks again while it has the
 * lock waits until it has released it.
 */
export class TransactionLockQueue {
  #active?: Waiter
  #pending: Waiter[] = []
  readonly #retired = new WeakSet<object>()

  /** Waits for the write lock, and resolves with an id that releases it. Rejects if `retireOwner` is called before that. */
  aquireTransactionLock(owner: object): Promise<string> {
    return new Promise((grant, refuse) => {
      if (this.#retired.has(owner)) return refuse(retired())
      this.#pending.push({ owner, lease: randomUUID(), grant, refuse })
      this.#advance()
    })
  }

  /** Releases the write lock. Returns false and changes nothing unless the owner got the lock with this id. */
  releaseTransactionLock(owner: object, lease: string): boolean {
    if (this.#active?.owner !== owner || this.#active.lease !== lease) return false
    this.#active = undefined
    this.#advance()
    return true
  }

  /** Whether the owner has the database's write lock or waits for it. */
  hasOwner(owner: object): boolean {
    return this.#active?.owner === owner || this.#pending.some((waiter) => waiter.owner === owner)
  }

  /** Releases the write lock of an owner that has ended, such as a closed window, and refuses its later requests. */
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

/** The write lock as the main process uses it. All of its transactions have the same owner, so they also wait for each other. */
export function mainLease(queue: TransactionLockQueue): WriteLease {
  const mainTransactionOwner = {}
  return {
    acquire: () => queue.aquireTransactionLock(mainTransactionOwner),
    release: async (lease) => queue.releaseTransactionLock(mainTransactionOwner, lease),
  }
}
