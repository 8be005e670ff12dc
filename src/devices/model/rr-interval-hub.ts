import { compareShallow, reaction } from 'mobx'
import type { RrStream } from '../protocols/behavior'
import type { DeviceViewModel } from './device-view-model'

/** Number of heartbeat intervals to hold, more than half a minute. Callers that take them each second never reach it. */
const heldAtMost = 128

/** Collects heartbeat intervals for one reader. */
export interface RrIntervalTap {
  /** Returns the intervals since the last call in milliseconds, oldest first, or null when there are none. */
  take(): readonly number[] | null
  close(): void
}

/** Delivers the times between heartbeats of the active heart rate device to all open taps, each interval once. */
export class RrIntervalHub {
  readonly #taps = new Set<Tap>()
  /** The last handled position in each device's stream, by device id. */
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
        // Drop intervals collected while another strap was active.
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

  /** Returns the new intervals. If the device dropped some before they were read, returns none, as it's unknown which are missing. */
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
