import { reaction } from 'mobx'
import type { OnlineService } from '../../api/online'
import type { MessageBus } from '../../core/bus/message-bus'
import { MessageType } from '../../core/bus/message-type'
import { type Clock, systemClock } from '../../core/clock'
import { throttled } from '../../core/throttle'
import type { SyncService } from './sync-service'

const minute = 60_000
/** Absence in milliseconds after which a full sync runs: the member may have ridden or planned on another device. */
const longAbsence = 20 * minute
/** Milliseconds between two full syncs after reconnecting, in case the connection comes and goes. */
const reconnectPause = 5 * minute
/**
 * Milliseconds without a connection after which running jobs are cancelled. Otherwise each request could take a minute to fail, and all
 * later jobs would wait.
 */
const patience = 10_000

/** Starts syncs that no window asks for, for example when the application becomes active or the connection returns. */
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

  // Sends what was finished offline, and fetches what has changed elsewhere.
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
    // Ends the pause between full syncs, so that one starts as soon as the service is back.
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
