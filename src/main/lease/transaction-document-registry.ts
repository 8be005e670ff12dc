import { leaseChannels } from '../../core/transactions'
import { type Document, type Ipc, isCurrent } from '../../platform/ipc'
import type { TransactionLockQueue } from './transaction-lock-queue'

/** Lets documents write in turn, and takes the lock back from one that ends. */
export class TransactionDocumentRegistry {
  readonly #watched = new WeakSet<Document>()

  constructor(
    private readonly queue: TransactionLockQueue,
    ipc: Pick<Ipc, 'handle'>,
  ) {
    ipc.handle(leaseChannels.acquire, (from) => this.acquire(from))
    // A replaced document may still give back what it holds.
    ipc.handle(leaseChannels.release, (from, lease: string) => queue.releaseTransactionLock(from, lease))
  }

  /** Does the document write, or wait for its turn to? */
  has(document: Document): boolean {
    return this.queue.hasOwner(document)
  }

  async acquire(document: Document): Promise<string> {
    if (!isCurrent(document)) throw new Error('Transaction context does not match its document')
    if (!this.#watched.has(document)) {
      this.#watched.add(document)
      document.once('ended', () => this.queue.retireOwner(document))
    }
    const lease = await this.queue.aquireTransactionLock(document)
    if (isCurrent(document)) return lease
    this.queue.releaseTransactionLock(document, lease)
    throw new Error('Transaction sender changed while waiting')
  }
}
