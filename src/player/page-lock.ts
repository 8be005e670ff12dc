import type { MessageBus } from '../core/bus/message-bus'
import { MessageType } from '../core/bus/message-type'
import { type Clock, systemClock } from '../core/clock'

/**
 * Milliseconds after a ride for which the browser may not freeze the page yet, so that the ride can be stored. With a full disk, that waits
 * until the rider has freed space.
 */
const storing = 10 * 60_000

/**
 * Holds a browser lock during rides. Browsers may freeze a page that was in the background for five minutes, which would cut its connection
 * to files and devices, but never one that holds a lock.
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
    // Several rides can hold the lock at the same time, since the next one may be loaded before the last one releases it.
    void locks.request('ride', { mode: 'shared' }, () => over)
  })
}
