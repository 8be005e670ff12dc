import { randomUUID } from 'node:crypto'
import type { WriteLease } from '../../core/transactions'

interface Waiter {
  owner: object
  lease: string
  grant(lease: string): void
  refuse(error: Error): void
}

/**
 * Hands the right to write to one owner at a time, first come, first served. An owner that asks again while it holds
 * the lock waits for itself.
 */
export class TransactionLockQueue {
  #active?: Waiter
  #pending: Waiter[] = []
  readonly #retired = new WeakSet<object>()

  /** Completes with a lease when the owner's turn comes; fails when the owner is retired before. */
  aquireTransactionLock(owner: object): Promise<string> {
    return new Promise((grant, refuse) => {
      if (this.#retired.has(owner)) return refuse(retired())
      this.#pending.push({ owner, lease: randomUUID(), grant, refuse })
      this.#advance()
    })
  }

  /** False, with nothing changed, unless the owner holds the lock with this very lease. */
  releaseTransactionLock(owner: object, lease: string): boolean {
    if (this.#active?.owner !== owner || this.#active.lease !== lease) return false
    this.#active = undefined
    this.#advance()
    return true
  }

  /** Does the owner hold the lock or wait for it? */
  hasOwner(owner: object): boolean {
    return this.#active?.owner === owner || this.#pending.some((waiter) => waiter.owner === owner)
  }

  /** Takes the lock from an owner that is gone, and refuses it from now on. */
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

/** The main process is one owner: its transactions wait for each other as for those of the documents. */
export function mainLease(queue: TransactionLockQueue): WriteLease {
  const mainTransactionOwner = {}
  return {
    acquire: () => queue.aquireTransactionLock(mainTransactionOwner),
    release: async (lease) => queue.releaseTransactionLock(mainTransactionOwner, lease),
  }
}
