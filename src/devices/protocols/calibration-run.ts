import { action, makeObservable, observableRef, runInAction, when } from 'mobx'
import { DisposerBag } from '../../core/disposer-bag'
import type { BehaviorDevice, CalibrationResult } from './behavior'

/** Who hasn't said a word about the request by then won't calibrate. */
export const answerWithinMs = 10_000

/**
 * One device's calibration. While it's underway no trainer gets a new target, so it always ends: by its result, a refusal,
 * silence after the request, cancelling, or a lost link.
 */
export class CalibrationRun {
  isUnderway = false
  /** The device has agreed: the rider's part begins. */
  isReady = false
  /** Of the last one. Null while the next is underway and when it was cancelled. */
  result: CalibrationResult | null = null
  #ends = new DisposerBag()
  #cancelSilence = () => {}

  constructor() {
    makeObservable(this, {
      isUnderway: observableRef,
      isReady: observableRef,
      result: observableRef,
      ready: action,
      finish: action,
      cancel: action,
    })
  }

  /**
   * Completes with the request and fails with it. Does nothing while one is underway. However it ends, `leave` runs before
   * anybody sees that: the next target follows at once.
   */
  async start(device: BehaviorDevice, request: () => Promise<void>, leave = () => {}) {
    if (this.isUnderway) return
    const ends = this.#begin(device)
    try {
      const requested = request()
      ends.add(leave)
      await requested
    } catch (error) {
      // By now it may be another one's turn.
      if (!ends.isDisposed) this.finish({ successful: false })
      throw error
    }
  }

  /** The device has answered, so it may take as long as the rider needs. */
  answered() {
    this.#cancelSilence()
  }

  /** It has answered that the rider can start. */
  ready() {
    if (!this.isUnderway) return
    this.answered()
    this.isReady = true
  }

  /** Counts also when nobody has asked: some trainers are calibrated at their own button. Who doesn't want that asks `isUnderway`. */
  finish(result: CalibrationResult) {
    this.cancel()
    this.result = result
  }

  /** Also for the end of its owner. */
  cancel() {
    this.isUnderway = false
    this.isReady = false
    this.result = null
    this.#ends.dispose()
  }

  #begin(device: BehaviorDevice): DisposerBag {
    const fail = () => this.finish({ successful: false })
    runInAction(() => {
      this.cancel()
      this.isUnderway = true
    })
    this.#cancelSilence = device.clock.after(answerWithinMs, fail)
    const ends = new DisposerBag()
    this.#ends = ends
    ends.add(
      this.#cancelSilence,
      when(() => !device.isConnected, fail),
    )
    return ends
  }
}
