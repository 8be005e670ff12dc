import type { MessageBus } from '../../core/bus/message-bus'
import { MessageType } from '../../core/bus/message-type'

/** Tracks which log files of device traffic this window is still writing, so that unfinished ones aren't archived. */
export class DeviceLogsInUseRegistry {
  readonly #paths = new Set<string>()
  readonly #releases = new Set<Promise<void>>()

  constructor(private readonly bus: MessageBus) {}

  add(path: string) {
    this.#paths.add(path)
  }

  /** Lets the log file be archived once the promise `writes` has settled. Callers must not write to the file afterwards. */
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
