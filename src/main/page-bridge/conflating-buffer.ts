import { type Clock, systemClock } from '../../core/clock'

/** How the items of a channel are delivered to a web page, which may be slower than the code that produces them. */
export type ChannelPolicy<Item = any> = {
  /** Milliseconds during which new items are collected, before they are sent to the web page together. */
  flushMs?: number
} & (
  | {
      mode?: 'queue'
      /** Highest number of items that wait for delivery. When there are more, the oldest ones are dropped. */
      queueLimit?: number
    }
  | {
      mode: 'conflate'
      /** Returns a key for an item. Of several waiting items with the same key, only the newest is delivered. */
      key(item: Item): unknown
      /** Whether a new subscriber first gets the latest item of each key, even if it was produced earlier. */
      retained?: boolean
    }
)

export interface Delivery<Item = any> {
  items: Item[]
  /** Number of items that this subscriber has missed so far: newer ones have replaced them, or too many were waiting. */
  dropped: number
  /** True if these items were produced before the subscription began. */
  initial?: true
}

/**
 * Collects the items of a channel for its subscribers. The first item is delivered at once, and those that follow closely are delivered
 * together.
 */
export class ConflatingBuffer<Item = any> {
  readonly #retained = new Map<unknown, Item>()

  constructor(
    private readonly policy: ChannelPolicy<Item>,
    private readonly clock: Pick<Clock, 'after'> = systemClock,
  ) {}

  subscribe(listener: (delivery: Delivery<Item>) => void) {
    const { policy, clock } = this
    const conflates = policy.mode === 'conflate'
    const limit = conflates ? Number.POSITIVE_INFINITY : (policy.queueLimit ?? 256)
    let pending = new Map<unknown, Item>()
    let pushed = 0
    let dropped = 0
    let isClosed = false
    let cancel: (() => void) | undefined

    const rest = () => {
      cancel = clock.after(policy.flushMs ?? 100, () => {
        cancel = undefined
        if (pending.size > 0) deliver()
      })
    }
    const deliver = () => {
      const batch = pending
      pending = new Map()
      rest()
      if (conflates && policy.retained) for (const [key, item] of batch) this.#retained.set(key, item)
      try {
        listener({ items: [...batch.values()], dropped })
      } catch (error) {
        dropped += batch.size
        throw error
      }
    }
    if (conflates && policy.retained) {
      listener({ items: [...this.#retained.values()], dropped: 0, initial: true })
      rest()
    }

    return {
      push(item: Item) {
        if (isClosed) return
        const key = conflates ? policy.key(item) : ++pushed
        // A new item replaces the waiting one with the same key, and goes to the end of the queue.
        if (pending.delete(key)) dropped++
        pending.set(key, item)
        if (pending.size > limit) {
          pending.delete(pending.keys().next().value)
          dropped++
        }
        if (!cancel) deliver()
      },
      close() {
        isClosed = true
        cancel?.()
      },
    }
  }
}
