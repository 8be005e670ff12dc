import { makeObservable, observable, runInAction } from 'mobx'
import { awaitWithTimeout, type Clock, systemClock } from '../../core/clock'
import type { TaggedLogger } from '../../core/logging/tagged-logger'

interface Loadable {
  /** Never fails; `loaded` tells. */
  load(): Promise<unknown>
  readonly loaded: boolean
}

/** In milliseconds. By then a member would rather see a window that lacks something. */
const patience = 60_000

/** What the main window's screens need from the database before they can answer at once. */
export class LoadingStore {
  loading = true

  constructor(
    /** By the names that the log gives them. */
    private readonly parts: Readonly<Record<string, Loadable>>,
    private readonly log: Pick<TaggedLogger, 'logWithIndexing'>,
    private readonly clock: Clock = systemClock,
  ) {
    makeObservable(this, { loading: observable })
  }

  /** Never fails. What is missing at the end is named in the log. */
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
