import { compareShallow, reaction } from 'mobx'
import type { RrStream } from '../protocols/behavior'
import type { DeviceViewModel } from './device-view-model'

/**
 * Number of times between heartbeats to keep for a reader, enough for more than half a minute. Readers that take them
 * each second never reach it.
 */
const heldAtMost = 128

/** Collects heartbeat intervals for one reader. */
export interface RrIntervalTap {
  /** Returns the times between heartbeats since the last call, in milliseconds and oldest first, or null when there are none. */
  take(): readonly number[] | null
  close(): void
}

/**
 * Collects the times between heartbeats from the heart rate device in use. Each reader has its own `RrIntervalTap` and
 * gets each time once.
 */
export class RrIntervalHub {
  readonly #taps = new Set<Tap>()
  /** How many of a device's heartbeat intervals have been handled, by device id. */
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
        // Drop heartbeat intervals that were collected while another heart rate device was in use.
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

  /**
   * Returns the new heartbeat intervals. If the device dropped some before they were read, returns none, as it's
   * unknown which are missing.
   */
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
