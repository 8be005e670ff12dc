import { setImmediate as allJobsDone } from 'node:timers/promises'
import type { Random } from '../../tests/storm/random'
import { DocumentMessageBus } from '../core/bus/document-message-bus'
import type { DbConnection } from './connection'

/** Simulates for tests how messages travel between windows, and between them and the database: they arrive in random order. */
export class RandomNetwork {
  readonly #onTheWay = new Map<string | symbol, (() => void)[]>()
  readonly #ends: ((notice: unknown) => void)[] = []

  /** `onAnswer` is called after each operation of the database. */
  constructor(
    private readonly random: Random,
    private readonly connection: DbConnection,
    private readonly onAnswer: () => void,
  ) {}

  /** Adds a simulated window. Its notices and requests arrive in order. Responses may overtake each other and be very late. */
  addWindow(): { bus: DocumentMessageBus; connection: DbConnection } {
    const from = this.#ends.length
    const bus = new DocumentMessageBus({
      on: (_, listener) => {
        this.#ends[from] = listener
        return () => {}
      },
      send: (_, notice) => {
        for (const [to, receive] of this.#ends.entries()) {
          if (to !== from) void this.travel(`notices from ${from} to ${to}`).then(() => receive(notice))
        }
      },
    })
    const ask = async (name: 'executeStatement', values: Parameters<DbConnection['executeStatement']>) => {
      await this.travel(`questions of ${from}`)
      try {
        return await this.connection[name](...values)
      } finally {
        this.onAnswer()
        for (let stops = this.random.chance(0.2) ? 12 : 1; stops > 0; stops--) await this.travel()
      }
    }
    const isQuestion = (name: string | symbol) => /^execute|Statement$|^transaction$/.test(String(name))
    const connection = new Proxy(this.connection, {
      get: (target, name) => (isQuestion(name) ? (...values: any) => ask(name as 'executeStatement', values) : Reflect.get(target, name)),
    })
    return { bus, connection }
  }

  /** Resolves when the simulated message arrives. Messages with the same `way` arrive in order. */
  travel(way: string | symbol = Symbol()): Promise<void> {
    return new Promise((arrive) => {
      this.#onTheWay.set(way, [...(this.#onTheWay.get(way) ?? []), arrive])
    })
  }

  /** Delivers one random message and waits for everything that it causes. Returns false when no message is on its way. */
  async next(): Promise<boolean> {
    if (!this.#onTheWay.size) return false
    const way = this.random.of([...this.#onTheWay.keys()])
    const [arrive, ...later] = this.#onTheWay.get(way)!
    if (later.length) this.#onTheWay.set(way, later)
    else this.#onTheWay.delete(way)
    arrive!()
    await allJobsDone()
    return true
  }

  async settle(): Promise<void> {
    do await allJobsDone()
    while (await this.next())
  }
}
