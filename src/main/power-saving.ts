import type { MessageBus } from '../core/bus/message-bus'
import { MessageType } from '../core/bus/message-type'
import type { TaggedLogger } from '../core/logging/tagged-logger'
import type { app } from '../platform/main/app'
import { power } from '../platform/main/power'

/**
 * Keeps the computer and its display awake while a member rides or, except on Linux, while an update waits to be installed. Linux would ask
 * users for an administrator's password before they can send their computer to sleep.
 */
export function holdDisplay(
  messageBus: MessageBus,
  log: TaggedLogger,
  system: Pick<typeof power, 'keepAwake'> = power,
  platform = process.platform,
) {
  const owners = new Set<string>()
  let release: (() => void) | undefined
  messageBus.subscribe(MessageType.PowerSavingStart, ({ owner }) => {
    if (owner === 'app-update' && platform === 'linux') return
    owners.add(owner)
    if (release) return
    log.logWithoutIndexing('start')
    release = system.keepAwake()
  })
  messageBus.subscribe(MessageType.PowerSavingStop, ({ owner }) => {
    owners.delete(owner)
    if (owners.size || !release) return
    log.logWithoutIndexing('stop')
    release()
    release = undefined
  })
}

/**
 * Tells all processes that the computer has slept and is awake again. Both messages are sent when it wakes, as the application doesn't
 * notice when it goes to sleep.
 */
export function announceSleep(messageBus: MessageBus, system: Pick<typeof app, 'on'>) {
  for (const event of ['suspend', 'resume'] as const)
    system.on(event, () => void messageBus.publish({ type: MessageType.PowerMonitor, event }))
}
