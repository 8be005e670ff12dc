import { type Clock, systemClock } from '../../core/clock'

/** How a channel's items are delivered to a page that may be slower than their producer. */
export type ChannelPolicy<Item = any> = {
  /** Milliseconds during which items are collected before they are delivered together. */
  flushMs?: number
} & (
  | {
      mode?: 'queue'
      /** Highest number of waiting items. Beyond it, the oldest ones are dropped. */
      queueLimit?: number
    }
  | {
      mode: 'conflate'
      /** Key of an item. Only the newest item of each key is delivered. */
      key(item: Item): unknown
      /** Whether new subscribers first get the last item of each key. */
      retained?: boolean
    }
)

export interface Delivery<Item = any> {
  items: Item[]
  /** Number of items that this subscriber has missed so far. */
  dropped: number
  /** Set for the retained items that a new subscriber gets first. */
  initial?: true
}

/**
 * Buffers items between a producer and its subscribers. The first item is delivered at once, and those that follow closely are delivered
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
        // An item that replaces an older one also moves to the end of the queue.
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
