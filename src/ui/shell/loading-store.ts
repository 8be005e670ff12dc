import { makeObservable, observable, runInAction } from 'mobx'
import { awaitWithTimeout, type Clock, systemClock } from '../../core/clock'
import type { TaggedLogger } from '../../core/logging/tagged-logger'

interface Loadable {
  /** Loads the part's data. Never rejects: `loaded` tells whether it succeeded. */
  load(): Promise<unknown>
  readonly loaded: boolean
}

/** Milliseconds to wait at most. After that, an incomplete window is better than none. */
const patience = 60_000

/** Loads the data that the main window's screens need before their first render. */
export class LoadingStore {
  loading = true

  constructor(
    /** Parts to load, by the names that the log uses. */
    private readonly parts: Readonly<Record<string, Loadable>>,
    private readonly log: Pick<TaggedLogger, 'logWithIndexing'>,
    private readonly clock: Clock = systemClock,
  ) {
    makeObservable(this, { loading: observable })
  }

  /** Loads all parts. Never rejects: parts that are still missing at the end are logged. */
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
