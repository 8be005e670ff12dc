import { makeObservable, observable, runInAction, when } from 'mobx'
import { type Clock, systemClock } from '../../core/clock'

/** How much of the computer's power the exchange with the web service may take. */
export enum SyncThroughput {
  Low = -1,
  Normal = 0,
  High = 1,
}

/**
 * Limits how much of the computer's power a sync job takes: by the number of rows fetched at once, and by pauses. All jobs share this
 * setting, as only one runs at a time.
 */
export class ThroughputSetting {
  throughput = SyncThroughput.Normal

  constructor(
    /**
     * For each value of `SyncThroughput`: `size` is the number of rows that are fetched at once, `wait` the pause before that in
     * milliseconds.
     */
    private readonly configs: Partial<Record<SyncThroughput, { size?: number; wait?: number }>> = {},
    private readonly clock: Clock = systemClock,
  ) {}

  get size(): number {
    return this.configs[this.throughput]?.size ?? 50
  }

  /** Pauses before rows are fetched. Answers how many milliseconds have passed. */
  async wait(): Promise<number> {
    const { wait = 0 } = this.configs[this.throughput] ?? {}
    const start = this.clock.now()
    if (wait > 0) await new Promise<void>((resolve) => void this.clock.after(wait, resolve))
    return this.clock.now() - start
  }
}

/** Slows the exchange with the web service down while the member answers a survey, on computers that are too slow for both. */
export class SyncThrottle {
  isWaiting = false

  constructor(private readonly enabled = false) {
    makeObservable(this, { isWaiting: observable })
  }

  setWait(isWaiting: boolean) {
    runInAction(() => {
      this.isWaiting = isWaiting
    })
  }

  async wait(): Promise<void> {
    if (this.enabled) await when(() => !this.isWaiting)
  }
}
