/** Kinds of power sources, the most trusted first. */
const kinds = ['powerMeter', 'trainer', 'virtualPower'] as const

/** Device that measures or estimates the power of a ride. */
export interface PowerSource {
  readonly id: string
  readonly name: string
  readonly kind: (typeof kinds)[number]
}

/** Determines which device provided the power for most of the ride. */
export class PowerSourceCredit {
  readonly #sources = new Map<string, PowerSource>()
  /** Source of each tick, sorted by tick. */
  readonly #credits = new Map<number, string>()
  #last = Number.NEGATIVE_INFINITY

  /** Records the source of a tick. After a rewind it replaces the entries from that tick on. */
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
