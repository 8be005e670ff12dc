import type { MessageBus } from '../../core/bus/message-bus'
import { type Message, MessageType } from '../../core/bus/message-type'
import { awaitWithTimeout } from '../../core/clock'
import { describeErrorMessage } from '../../core/logging/errors'
import { type SyncRequest, type SyncRequestName, type SyncRequestType, syncRequests } from '../requests'
import type { SyncService } from './sync-service'

/** Lets all processes send requests to the sync worker. The answer is "success", "error", or "error: " and the reason. */
export function answerRequests(messageBus: MessageBus, sync: SyncService) {
  function on<T extends SyncRequestType>(type: T, work: (message: Message<T>) => Promise<string>) {
    const answerTo = async (message: Message<T>) => {
      try {
        sync.requireMember()
        return await work(message)
      } catch (error) {
        return `error: ${describeErrorMessage(error)}`
      }
    }
    messageBus.subscribe(type, async (message, reply?: (answer: any) => void) => {
      const answer = await answerTo(message)
      reply?.({ type: MessageType.Simple, message: answer } satisfies Message)
    })
  }

  for (const [name, { message, settings, limit }] of Object.entries<SyncRequest>(syncRequests))
    on(message, async ({ type, ...fields }) => {
      const done = sync.request(name as SyncRequestName, fields)
      const isAwaited = !('waitForCompletion' in fields && fields.waitForCompletion === false)
      const isDone = !isAwaited || ((await awaitWithTimeout(done, limit(fields))) && (await done))
      const { entityId } = settings(fields)
      return (isDone ? 'success' : 'error') + (entityId === undefined ? '' : `:${entityId}`)
    })
  on(MessageType.SyncAcquireWorkoutStart, async ({ holdId }) => {
    await sync.acquireWorkoutStart(holdId)
    return 'success'
  })
  on(MessageType.SyncReleaseWorkoutStart, async ({ holdId, completedRideId }) => {
    await sync.releaseWorkoutStart(holdId, completedRideId)
    return 'success'
  })
}
