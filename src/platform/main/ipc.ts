import type { EventEmitter } from 'node:events'

/** One load of a window. It has a Node process for files and the database and, if the window shows something, a web page beside it. */
export interface Document extends EventEmitter<{ ended: [] }> {
  readonly id: number
  /** Number by which the operating system knows the document's Node process. */
  readonly processId: number
  readonly window: { readonly id: number; readonly role: string; readonly document?: Document }
  readonly ended: boolean
  send(channel: string, ...args: unknown[]): void
  /** Completes when the document's process has answered. Fails if the process has ended, and never completes while it hangs. */
  ping(): Promise<void>
  kill(): void
}

/**
 * Whether a window still shows this document. After a reload the old document lives on for a moment, until its process has finished its
 * work.
 */
export const isCurrent = (document: Document) => !document.ended && document.window.document === document

type Listener = (from: Document, ...args: any[]) => void
type Handler = (from: Document, ...args: any[]) => unknown

/** Connects the main process with all documents: receives their messages, answers their calls, and gives them values at their start. */
export class Ipc {
  readonly #listeners = new Map<string, Set<Listener>>()
  readonly #handlers = new Map<string, Handler>()
  readonly #starters = new Map<string, (from: Document) => unknown>()

  /** Calls `listener` for each message that documents send on this channel. Returns a function that removes the listener. */
  on(channel: string, listener: Listener): () => void {
    const listeners = this.#listeners.get(channel) ?? new Set()
    this.#listeners.set(channel, listeners.add(listener))
    return () => listeners.delete(listener)
  }

  /**
   * Sets the function that answers when documents call `machine.invoke` with this channel. It replaces an earlier one. Returns a function
   * that removes it.
   */
  handle(channel: string, handler: Handler): () => void {
    return claim(this.#handlers, channel, handler)
  }

  /** Gives each new document a value, which its code finds in `machine.atStart[name]` from the beginning. `answer` computes the value. */
  atStart(name: string, answer: (from: Document) => unknown): () => void {
    return claim(this.#starters, name, answer)
  }

  // The three methods below are called by the code that connects a document: for its messages, for its calls, and when it starts.
  heard(from: Document, channel: string, args: unknown[]) {
    for (const listener of [...(this.#listeners.get(channel) ?? [])]) listener(from, ...args)
  }

  async asked(from: Document, channel: string, args: unknown[]) {
    const handler = this.#handlers.get(channel)
    if (!handler) throw new Error(`Nothing answers "${channel}" in the main process`)
    return handler(from, ...args)
  }

  async startAnswers(from: Document): Promise<Record<string, unknown>> {
    const answers = [...this.#starters].map(async ([name, answer]) => [name, await answer(from)] as const)
    return Object.fromEntries(await Promise.all(answers))
  }
}

function claim<T>(table: Map<string, T>, name: string, value: T) {
  table.set(name, value)
  return () => {
    if (table.get(name) === value) table.delete(name)
  }
}

export const ipc = new Ipc()
