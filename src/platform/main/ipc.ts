import type { EventEmitter } from 'node:events'

/** One load of a window: the Node process that holds its files and database, and with a screen the page beside it. */
export interface Document extends EventEmitter<{ ended: [] }> {
  readonly id: number
  /** The operating system's number of the Node process. */
  readonly processId: number
  readonly window: { readonly id: number; readonly role: string; readonly document?: Document }
  readonly ended: boolean
  send(channel: string, ...args: unknown[]): void
  /** Fails when the document's process is gone; never completes while it hangs. */
  ping(): Promise<void>
  kill(): void
}

/** A replaced document lives on for a moment, while its process finishes what it has begun. */
export const isCurrent = (document: Document) => !document.ended && document.window.document === document

type Listener = (from: Document, ...args: any[]) => void
type Handler = (from: Document, ...args: any[]) => unknown

/** The main process's end of what documents send, invoke and are told at their start. */
export class Ipc {
  readonly #listeners = new Map<string, Set<Listener>>()
  readonly #handlers = new Map<string, Handler>()
  readonly #starters = new Map<string, (from: Document) => unknown>()

  /** Answers a function that ends the listening. */
  on(channel: string, listener: Listener): () => void {
    const listeners = this.#listeners.get(channel) ?? new Set()
    this.#listeners.set(channel, listeners.add(listener))
    return () => listeners.delete(listener)
  }

  /** A channel has one handler; the newest counts. Answers a function that removes it. */
  handle(channel: string, handler: Handler): () => void {
    return claim(this.#handlers, channel, handler)
  }

  /** The answer reaches the document as `machine.atStart[name]`, before any of its own code runs. */
  atStart(name: string, answer: (from: Document) => unknown): () => void {
    return claim(this.#starters, name, answer)
  }

  // What the documents call.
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
