import { computed, makeObservable, observableRef, runInAction, when } from 'mobx'
import type { Clock } from '../../core/clock'
import { DisposerBag } from '../../core/disposer-bag'
import type { TaggedLogger } from '../../core/logging/tagged-logger'

/** The rider's current power, speed and cadence. Null where no device measures them. Observable. */
export interface RiderValues {
  /** Power in watts. */
  readonly power: number | null
  /** Speed in km/h. */
  readonly speed: number | null
}

const slowSpeed = 10
const stoppedForMs = 2000
const recoveredForMs = 2000
const longestMs = 120_000

/**
 * Detects that the rider has stopped while the trainer holds a power target (ERG mode). The slower the wheel, the
 * harder the trainer brakes, so the rider couldn't start again. The trainer therefore gets the low target
 * `minimumErgModePower` until the rider is back.
 */
export class MinimumErgModeDetector {
  /** The target in watts that the trainer gets after the rider has stopped. */
  readonly minimumErgModePower = 25
  isMinimumErgModeActive = false
  #stopWaiting: (() => void) | null = null
  #cancelLongest = () => {}

  constructor(
    private readonly rider: RiderValues,
    private readonly clock: Clock,
    private readonly log: TaggedLogger,
  ) {
    makeObservable<this, 'powerIsLow' | 'speedIsLow'>(this, {
      isMinimumErgModeActive: observableRef,
      powerIsLow: computed,
      speedIsLow: computed,
    })
  }

  startMonitoring() {
    if (!this.#stopWaiting) this.#awaitStop()
  }

  stopMonitoring() {
    this.#stopWaiting?.()
    this.#stopWaiting = null
    this.#setActive(false)
  }

  private get powerIsLow() {
    const { power } = this.rider
    return power !== null && power <= 0
  }

  private get speedIsLow() {
    const { speed } = this.rider
    return speed !== null && speed < slowSpeed
  }

  #awaitStop() {
    this.#wait(
      () => this.powerIsLow,
      () =>
        this.#wait(
          () => !this.powerIsLow,
          () => this.#awaitStop(),
          stoppedForMs,
          () => this.#awaitSlowWheel(),
        ),
    )
  }

  #awaitSlowWheel() {
    this.#wait(
      () => this.speedIsLow || !this.powerIsLow,
      () => {
        if (!this.speedIsLow) return this.#awaitStop()
        this.log.logWithoutIndexing('Starting minimum erg mode.')
        this.#setActive(true)
        this.#awaitRecovery()
      },
    )
  }

  #awaitRecovery() {
    const hasRecovered = () => !this.powerIsLow || !this.speedIsLow
    this.#wait(hasRecovered, () => {
      this.log.logWithoutIndexing('Power or speed have recovered Waiting for exit time before exiting minimum erg mode')
      this.#wait(
        () => !hasRecovered(),
        () => this.#awaitRecovery(),
        recoveredForMs,
        () => this.#leave('Leaving minimum erg mode'),
      )
    })
  }

  #leave(reason: string) {
    this.log.logWithoutIndexing(reason)
    this.#setActive(false)
    this.#awaitStop()
  }

  #setActive(isActive: boolean) {
    this.#cancelLongest()
    runInAction(() => (this.isMinimumErgModeActive = isActive))
    if (!isActive) return
    this.#cancelLongest = this.clock.after(longestMs, () =>
      this.#leave('Force-exiting minimum erg mode after max duration safety timer expired.'),
    )
  }

  /**
   * Waits until `isOver` returns true, then calls `then`. Calls `late` if that takes longer than the given time. A new
   * call replaces the previous one.
   */
  #wait(isOver: () => boolean, then: () => void, milliseconds = 0, late?: () => void) {
    this.#stopWaiting?.()
    const ends = new DisposerBag()
    this.#stopWaiting = () => ends.dispose()
    const goOn = (next: () => void) => () => {
      ends.dispose()
      next()
    }
    if (late) ends.add(this.clock.after(milliseconds, goOn(late)))
    ends.add(when(isOver, goOn(then)))
  }
}
