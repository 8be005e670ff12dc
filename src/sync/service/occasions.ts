import { reaction } from 'mobx'
import type { OnlineService } from '../../api/online'
import type { MessageBus } from '../../core/bus/message-bus'
import { MessageType } from '../../core/bus/message-type'
import { type Clock, systemClock } from '../../core/clock'
import { throttled } from '../../core/throttle'
import type { SyncService } from './sync-service'

const minute = 60_000
/** Away for this long, the member may have ridden or planned on another device. */
const longAbsence = 20 * minute
/** A service that comes and goes isn't asked for everything each time. */
const reconnectPause = 5 * minute
/** Without an answer each request takes up to a minute, and whoever asks for something meanwhile waits for all of them. */
const patience = 10_000

/** When the worker syncs without being asked. */
export function followOccasions(
  messageBus: MessageBus,
  sync: SyncService,
  online: Pick<OnlineService, 'isOnline'>,
  hasSuccessfulPrimeSync: () => boolean,
  clock: Clock = systemClock,
) {
  void sync.syncPrime()

  let left: number | undefined
  messageBus.subscribe(MessageType.AppDeactivated, () => {
    left ??= clock.now()
  })
  messageBus.subscribe(MessageType.AppActivated, async () => {
    const away = clock.now() - (left ?? clock.now())
    left = undefined
    if (away >= longAbsence) void sync.syncFull()
    if (await sync.syncMember()) void sync.uploadBleTapes()
  })

  // What was finished offline follows, and what has happened elsewhere.
  const catchUp = throttled(
    () => {
      if (!hasSuccessfulPrimeSync()) void sync.syncPrime()
      void sync.syncFull()
      void sync.uploadArchivedLogs()
      void sync.uploadBleTapes()
    },
    reconnectPause,
    clock,
  )
  const callOff = () => {
    sync.serviceIsAway()
    // It begins anew as soon as the service is back, however soon that is.
    catchUp.cancel()
  }
  let endPatience = () => {}
  reaction(
    () => online.isOnline,
    (isOnline) => {
      endPatience()
      if (isOnline) catchUp()
      else endPatience = clock.after(patience, callOff)
    },
  )
}
