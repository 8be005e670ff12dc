import { type Document, isCurrent } from '../../platform/main/ipc'
import type { TransactionLockQueue } from './transaction-lock-queue'

/** Lets documents write to the database one after the other. When a document ends, its write lock is released. */
export class TransactionDocumentRegistry {
  readonly #watched = new WeakSet<Document>()

  constructor(private readonly queue: TransactionLockQueue) {}

  /** Whether the document holds the database's write lock or waits for it. */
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

  /**
   * Releases the write lock that the document got with the id `lease`. Returns false if it doesn't hold that lock. After
   * a reload, the window's old document can still release its lock, but can't get a new one.
   */
  release(document: Document, lease: string): boolean {
    return this.queue.releaseTransactionLock(document, lease)
  }
}
