import { EventEmitter } from 'node:events'
import type { Machine } from './machine'
import type { Document, Ipc } from './main/ipc'

let count = 0

/** A simulated window for tests. Its documents have no process, and messages to and from the main process arrive at once. */
export class FakeWindow extends EventEmitter<{ closed: [] }> {
  readonly id = ++count
  document: FakeDocument

  constructor(
    readonly ipc: Ipc,
    readonly role = 'main',
  ) {
    super()
    this.document = new FakeDocument(this)
  }

  /** Gives the window a new document. The old one lives on until its `end()` is called, as after a real reload. */
  reload() {
    this.document = new FakeDocument(this)
    return this.document
  }
}

export class FakeDocument extends EventEmitter<{ ended: [] }> implements Document {
  readonly id = ++count
  readonly processId = 0
  ended = false
  readonly #listeners = new EventEmitter()

  /** The `machine` for code that runs in this simulated document. */
  readonly machine: Pick<Machine, 'send' | 'invoke' | 'on'> = {
    send: (channel, ...args) => this.window.ipc.heard(this, channel, structuredClone(args)),
    invoke: (channel, ...args) => this.window.ipc.asked(this, channel, structuredClone(args)),
    on: (channel, listener) => {
      this.#listeners.on(channel, listener)
      return () => this.#listeners.off(channel, listener)
    },
  }

  constructor(readonly window: FakeWindow) {
    super()
  }

  send(channel: string, ...args: unknown[]) {
    if (!this.ended) this.#listeners.emit(channel, ...structuredClone(args))
  }

  end() {
    this.ended = true
    this.emit('ended')
  }

  async ping() {
    if (this.ended) throw new Error('The document is gone')
  }

  kill() {
    this.end()
  }
}
