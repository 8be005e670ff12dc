import { action, makeObservable, observableRef, runInAction, when } from 'mobx'
import { DisposerBag } from '../../core/disposer-bag'
import type { BehaviorDevice, CalibrationResult } from './behavior'

/** A calibration fails if the device hasn't answered the request after this many milliseconds. */
export const answerWithinMs = 10_000

/**
 * One device's calibration. While it's under way no trainer gets a new target, so it must always end: with a result, a
 * refusal, a timeout, by cancelling or by disconnecting.
 */
export class CalibrationRun {
  isUnderway = false
  /** True when the device has accepted the request, and the rider can start. */
  isReady = false
  /** Result of the last calibration. Null while one is under way, and after cancelling. */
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
   * Starts a calibration with the given request, and settles with it. Does nothing while one is under way. `leave` runs
   * at the end, before observers see it, because the next target follows at once.
   */
  async start(device: BehaviorDevice, request: () => Promise<void>, leave = () => {}) {
    if (this.isUnderway) return
    const ends = this.#begin(device)
    try {
      const requested = request()
      ends.add(leave)
      await requested
    } catch (error) {
      // Don't end a newer calibration that has started meanwhile.
      if (!ends.isDisposed) this.finish({ successful: false })
      throw error
    }
  }

  /** The device has answered, so the time limit ends: the rider may need a while. */
  answered() {
    this.#cancelSilence()
  }

  /** The device has answered that the rider can start. */
  ready() {
    if (!this.isUnderway) return
    this.answered()
    this.isReady = true
  }

  /**
   * Ends the calibration with a result. Works without a request, as some trainers are calibrated at their own button.
   * Callers that don't want this check `isUnderway`.
   */
  finish(result: CalibrationResult) {
    this.cancel()
    this.result = result
  }

  /** Ends the calibration without a result. Also called when its owner is disposed. */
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
