import { compareShallow, reaction } from 'mobx'
import type { RrStream } from '../protocols/behavior'
import type { DeviceViewModel } from './device-view-model'

/** More than half a minute of heartbeats. Who takes them each second never has so many. */
const heldAtMost = 128

/** Holds what has come since it was last asked. */
export interface RrIntervalTap {
  /** In milliseconds, oldest first. Null when there are none. */
  take(): readonly number[] | null
  close(): void
}

/** Hands the times between heartbeats to whoever wants them, each once, and only those of the active heart rate device. */
export class RrIntervalHub {
  readonly #taps = new Set<Tap>()
  /** How far each device's intervals have been handled. */
  readonly #positions = new Map<string, Pick<RrStream, 'total' | 'epoch'>>()

  constructor(private readonly activeDevice: () => DeviceViewModel | null) {}

  open(): RrIntervalTap {
    const tap: Tap = new Tap(() => this.#taps.delete(tap))
    this.#taps.add(tap)
    return tap
  }

  canExecute(device: DeviceViewModel): boolean {
    return device.supportsHeartRate
  }

  execute(device: DeviceViewModel) {
    let lastActive: string | null = null
    const stop = reaction(
      () => [device.rrStream, this.activeDevice()?.id ?? null] as const,
      ([stream, active]) => {
        const wasOthers = lastActive !== null && lastActive !== device.id
        lastActive = active
        if (!stream || (!wasOthers && active !== device.id)) return
        // What it had collected while another one counted is nobody's.
        const fresh = this.#handle(device.id, stream)
        if (!wasOthers && fresh.length > 0) for (const tap of this.#taps) tap.push(fresh)
      },
      { fireImmediately: true, equals: compareShallow },
    )
    device.registerDisposer(() => {
      stop()
      this.#positions.delete(device.id)
    })
  }

  /** Those that are new. When more have come than the device keeps, it's unknown which are missing, so there are none. */
  #handle(id: string, { total, epoch, recent }: RrStream): readonly number[] {
    const position = this.#positions.get(id)
    const handled = position?.epoch === epoch ? position.total : 0
    this.#positions.set(id, { total: Math.max(handled, total), epoch })
    const count = total - handled
    return count > 0 && count <= recent.length ? recent.slice(-count) : []
  }
}

class Tap implements RrIntervalTap {
  #held: number[] = []

  constructor(private readonly onClose: () => void) {}

  push(batch: readonly number[]) {
    if (this.#held.length + batch.length > heldAtMost) this.#held = []
    this.#held.push(...batch)
  }

  take(): readonly number[] | null {
    const taken = this.#held
    this.#held = []
    return taken.length > 0 ? taken : null
  }

  close() {
    this.#held = []
    this.onClose()
  }
}
