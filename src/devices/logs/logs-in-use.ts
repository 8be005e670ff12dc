import type { MessageBus } from '../../core/bus/message-bus'
import { MessageType } from '../../core/bus/message-type'

/** Tracks which device logs of this window are still being written, so that unfinished ones aren't archived. */
export class DeviceLogsInUseRegistry {
  readonly #paths = new Set<string>()
  readonly #releases = new Set<Promise<void>>()

  constructor(private readonly bus: MessageBus) {}

  add(path: string) {
    this.#paths.add(path)
  }

  /** Releases the log when `writes` has settled. Callers must not write to it afterwards. */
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
