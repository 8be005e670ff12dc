import { type Document, isCurrent } from '../../platform/main/ipc'
import type { TransactionLockQueue } from './transaction-lock-queue'

/** Lets documents write to the database in turn, and releases the lock of a document that ends. */
export class TransactionDocumentRegistry {
  readonly #watched = new WeakSet<Document>()

  constructor(private readonly queue: TransactionLockQueue) {}

  /** Whether the document holds the write lock or waits for it. */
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

  /** Releases the lock, also for a document that was replaced. False if the document doesn't hold this lease. */
  release(document: Document, lease: string): boolean {
    return this.queue.releaseTransactionLock(document, lease)
  }
}
