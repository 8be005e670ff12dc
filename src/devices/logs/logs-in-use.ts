import type { MessageBus } from '../../core/bus/message-bus'
import { MessageType } from '../../core/bus/message-type'

/** Knows which device logs of this window are still written, so that nobody archives half of one. */
export class DeviceLogsInUseRegistry {
  readonly #paths = new Set<string>()
  readonly #releases = new Set<Promise<void>>()

  constructor(private readonly bus: MessageBus) {}

  add(path: string) {
    this.#paths.add(path)
  }

  /** Nothing more is written after these. */
  releaseOnceWritten(path: string, writes: Promise<void>) {
    const release = writes.then(() => {
      this.#paths.delete(path)
      this.#releases.delete(release)
    })
    this.#releases.add(release)
  }

  answerArchiveRequests() {
    this.bus.subscribe(MessageType.RequestDeviceLogsInUse, async (_, reply) => {
      await Promise.all(this.#releases)
      reply?.({ type: MessageType.DeviceLogsInUse, paths: [...this.#paths] })
    })
  }
}
