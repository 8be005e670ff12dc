import { BusValueConsumer, BusValueProducer, type BusValues } from '../core/bus/bus-values'
import type { MessageBus } from '../core/bus/message-bus'
import { MessageType } from '../core/bus/message-type'
import type { TaggedLogger } from '../core/logging/tagged-logger'
import { inventory } from '../platform/node/computer'

type SessionData = Pick<BusValues['RaygunCustomData'], 'LogRocket' | 'WorkoutId' | 'WorkoutRecordId' | 'CurrentLogFileId'>

/** Tells all processes who is signed in and which ride is loaded, so that their crash reports can contain it. */
export class CrashReportDataPublisher {
  readonly #producer: BusValueProducer<'RaygunCustomData'>
  #member: Partial<BusValues['RaygunMemberCustomDataFromMainRenderer']> = {}
  #session: SessionData = {}

  constructor(messageBus: MessageBus) {
    this.#producer = new BusValueProducer('RaygunCustomData', messageBus)
    new BusValueConsumer('CurrentLogFileId', messageBus).whenValue((CurrentLogFileId) => this.#change({ CurrentLogFileId }))
    new BusValueConsumer('LogRocketSessionUrl', messageBus).whenValue((LogRocket) => this.#change({ LogRocket }))
    new BusValueConsumer('RaygunMemberCustomDataFromMainRenderer', messageBus).whenValue((member) => {
      this.#member = member
      this.#change({})
    })
    messageBus.subscribe(MessageType.PreviewRideIsLoaded, ({ workoutId, workoutRecordId }) =>
      this.#change({ WorkoutId: workoutId ?? undefined, WorkoutRecordId: workoutRecordId ?? undefined }),
    )
    this.#change({})
  }

  #change(known: SessionData) {
    this.#session = { ...this.#session, ...known }
    this.#producer.produce({ ...this.#member, ...this.#session })
  }
}

/**
 * Sends the message `SystemInfo` to all processes, with the maker and model of this computer. If they can't be found out, it holds an empty
 * object.
 */
export async function publishSystemInfo(messageBus: MessageBus, log: TaggedLogger, ask = inventory) {
  const producer = new BusValueProducer('SystemInfo', messageBus)
  try {
    producer.produce(JSON.stringify(await ask()))
  } catch (error) {
    log.logWithIndexing('Failed getting system info:', error)
    producer.produce('{}')
  }
}
