/** In the order in which they are trusted. */
const kinds = ['powerMeter', 'trainer', 'virtualPower'] as const

/** The device that a ride's power comes from. */
export interface PowerSource {
  readonly id: string
  readonly name: string
  readonly kind: (typeof kinds)[number]
}

/** Remembers which device has measured most of a ride. */
export class PowerSourceCredit {
  readonly #sources = new Map<string, PowerSource>()
  /** By tick, which only grows within the map. */
  readonly #credits = new Map<number, string>()
  #last = Number.NEGATIVE_INFINITY

  /** Ticks that are ridden again after a rewind count once. */
  credit(tick: number, source: PowerSource | null) {
    if (tick <= this.#last) for (const credited of this.#credits.keys()) if (credited >= tick) this.#credits.delete(credited)
    this.#last = tick
    if (!source) return
    this.#sources.set(source.id, source)
    this.#credits.set(tick, source.id)
  }

  get name(): string | null {
    const ticks = new Map<string, number>()
    for (const id of this.#credits.values()) ticks.set(id, (ticks.get(id) ?? 0) + 1)
    const credited = [...ticks].map(([id, count]) => ({ count, source: this.#sources.get(id)! }))
    const [first] = credited.sort((a, b) => b.count - a.count || kinds.indexOf(a.source.kind) - kinds.indexOf(b.source.kind))
    return first?.source.name ?? null
  }
}
