import { makeAutoObservable, observableRef, runInAction } from 'mobx'
import { reportError } from '../../core/background-errors'
import { describeError } from '../../core/logging/errors'
import type { TaggedLogger } from '../../core/logging/tagged-logger'
import { WorkoutPlayerLoadAbandonedError } from '../../player/session/session-starter'

/** What `RideLoader` needs of a loaded ride. */
interface Loaded {
  dispose(): void
}

/**
 * Loads the ride that the player's address stands for, and disposes the previous one. If the address changes meanwhile, the ride that is
 * still loading is cancelled.
 */
export class RideLoader<Address extends object, Ride extends Loaded> {
  controller: Ride | null = null
  /** The error that has prevented the ride from loading. */
  loadFailure: { readonly error: unknown } | null = null
  private wanted: Address | null = null
  private isLoadingController = false
  private abandonment = new AbortController()

  constructor(
    private readonly start: (address: Address, signal: AbortSignal) => Promise<Ride>,
    private readonly log: Pick<TaggedLogger, 'logWithIndexing'>,
  ) {
    makeAutoObservable<this, 'start' | 'log' | 'wanted' | 'abandonment'>(this, {
      controller: observableRef,
      loadFailure: observableRef,
      start: false,
      log: false,
      wanted: false,
      abandonment: false,
    })
  }

  /** Loads the ride at this address of the player. Null disposes the ride, as its screen closes. */
  show(address: Address | null) {
    this.wanted = address
    this.abandonment.abort()
    const { controller } = this
    this.controller = null
    this.loadFailure = null
    controller?.dispose()
    void this.load()
  }

  /** Loads the ride at the current address. If the address changes meanwhile, the ride at the new address is loaded next. */
  private async load() {
    if (this.isLoadingController) return
    this.isLoadingController = true
    for (let address: Address | null = null; this.wanted && this.wanted !== address; ) {
      address = this.wanted
      await this.loadOne(address)
    }
    runInAction(() => (this.isLoadingController = false))
  }

  private async loadOne(address: Address) {
    this.abandonment = new AbortController()
    const isWanted = () => this.wanted === address
    try {
      const controller = await this.start(address, this.abandonment.signal)
      if (isWanted()) runInAction(() => (this.controller = controller))
      else controller.dispose()
    } catch (error) {
      if (error instanceof WorkoutPlayerLoadAbandonedError) return
      if (isWanted()) return runInAction(() => void (this.loadFailure = { error }))
      const when = this.wanted ? 'for a route it had already left' : 'after it closed'
      reportError(error)
      this.log.logWithIndexing(`Workout player failed to load ${when}: ${describeError(error)}`)
    }
  }
}
