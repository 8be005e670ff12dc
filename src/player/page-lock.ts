import type { MessageBus } from '../core/bus/message-bus'
import { MessageType } from '../core/bus/message-type'
import { type Clock, systemClock } from '../core/clock'

/** So long, in milliseconds, a ride may take to be stored after its end. On a full disk that waits for the rider to make room. */
const storing = 10 * 60_000

/**
 * A page that nobody has looked at for five minutes may be frozen by the browser, and a frozen one loses the connection to its files
 * and devices. While it holds a lock it isn't.
 */
export function lockPageWhileRiding(
  messageBus: Pick<MessageBus, 'subscribe'>,
  locks: Pick<LockManager, 'request'> = navigator.locks,
  clock: Clock = systemClock,
) {
  let release: (() => void) | undefined
  messageBus.subscribe(MessageType.RideIsLoaded, ({ workoutRecordId }) => {
    if (release) clock.after(storing, release)
    release = undefined
    if (workoutRecordId === null) return
    const over = new Promise<void>((resolve) => (release = resolve))
    // Shared, as one ride may be loaded before the other is gone.
    void locks.request('ride', { mode: 'shared' }, () => over)
  })
}
