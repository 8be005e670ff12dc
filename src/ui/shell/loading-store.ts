import { makeObservable, observable, runInAction } from 'mobx'
import { awaitWithTimeout, type Clock, systemClock } from '../../core/clock'
import type { TaggedLogger } from '../../core/logging/tagged-logger'

interface Loadable {
  /** Loads the data. Never rejects: `loaded` tells whether it has succeeded. */
  load(): Promise<unknown>
  readonly loaded: boolean
}

/** Longest time in milliseconds to wait for the data. After that, the window opens with what there is. */
const patience = 60_000

/** Loads the data that the main window needs before it shows its first screen. */
export class LoadingStore {
  loading = true

  constructor(
    /** What to load. The keys are names for the log. */
    private readonly parts: Readonly<Record<string, Loadable>>,
    private readonly log: Pick<TaggedLogger, 'logWithIndexing'>,
    private readonly clock: Clock = systemClock,
  ) {
    makeObservable(this, { loading: observable })
  }

  /** Loads all data. Never rejects: what couldn't be loaded is logged. */
  async load(): Promise<void> {
    runInAction(() => (this.loading = true))
    await Promise.all(
      Object.entries(this.parts).map(async ([name, part]) => {
        const isInTime = await awaitWithTimeout(part.load(), patience, this.clock)
        if (!part.loaded)
          this.log.logWithIndexing(`The window opens without ${name}, which ${isInTime ? 'failed to load' : 'takes too long'}`)
      }),
    )
    runInAction(() => (this.loading = false))
  }
}
