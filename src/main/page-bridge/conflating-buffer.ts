import { type Clock, systemClock } from '../../core/clock'

/** How a channel's items reach a page that may be slower than they come. */
export type ChannelPolicy<Item = any> = {
  /** Items are gathered for so long, in milliseconds. */
  flushMs?: number
} & (
  | { mode?: 'queue' /** Beyond it the oldest are dropped. */; queueLimit?: number }
  | {
      mode: 'conflate' /** The newest item of a key counts. */
      key(item: Item): unknown /** New subscribers get the last of each key. */
      retained?: boolean
    }
)

export interface Delivery<Item = any> {
  items: Item[]
  /** All that this subscriber has missed so far. */
  dropped: number
  /** These are the retained ones. */
  initial?: true
}

/** Between a producer and its subscribers: the first item goes out at once, those that follow it closely go together. */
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
        // The newer one takes its place in time, too.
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
