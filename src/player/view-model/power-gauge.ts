import { makeAutoObservable } from 'mobx'
import type { WorkoutPlayerViewModel } from './workout-player-view-model'

/** Values that a gauge for a rider's power shows. Observers are notified when they change. */
export interface GaugeInputs {
  /** Powers in watts. */
  readonly smoothedPower: number | null
  readonly targetPower: number | null
  /** Power in watts at the right end of the gauge. */
  readonly maxWatts: number | null
  readonly intervalStartTick: number | null
  readonly tick: number | null
  /** Average power of the current interval. */
  readonly averagePower: number | null
  readonly showDot: boolean | null
}

export interface GaugeColor {
  readonly r: number
  readonly g: number
  readonly b: number
  readonly a: number
}

const onTarget: GaugeColor = { r: 67, g: 159, b: 31, a: 255 }
const farOff: GaugeColor = { r: 128, g: 24, b: 16, a: 255 }
/** The gauge is green if the rider's power differs from the target by up to `tolerance` watts, and red from `farthest` watts on. */
const tolerance = 5
const farthest = 25

/** Computes where a gauge shows the rider's power and the target power. Positions are in percent of the gauge's width. */
export class PowerGaugeModel {
  constructor(readonly inputs: GaugeInputs) {
    makeAutoObservable(this, { inputs: false })
  }

  get smoothedPowerPercent(): number | null {
    return this.#percent(this.inputs.smoothedPower)
  }

  get targetPowerPercent(): number | null {
    return this.#percent(this.inputs.targetPower)
  }

  /**
   * Position on the gauge that shows the average power of the current interval. In its first second there is none yet, so the current power
   * is used.
   */
  get averageIntervalPowerPercent(): number {
    const { intervalStartTick, tick, smoothedPower, averagePower } = this.inputs
    const isFirst = intervalStartTick !== null && intervalStartTick === tick
    return this.#percent(isFirst ? smoothedPower : averagePower) ?? 0
  }

  get color(): GaugeColor | null {
    const { smoothedPower, targetPower } = this.inputs
    if (smoothedPower === null || targetPower === null) return null
    const distance = Math.abs(targetPower - smoothedPower)
    const share = distance < tolerance ? 0 : Math.min(distance / farthest, 1)
    const mixed = (channel: 'r' | 'g' | 'b') => Math.round(onTarget[channel] + share * (farOff[channel] - onTarget[channel]))
    return { r: mixed('r'), g: mixed('g'), b: mixed('b'), a: 255 }
  }

  /** Converts watts into a position on the gauge. Null without an FTP, as the gauge then has no scale. */
  #percent(watts: number | null): number | null {
    const { maxWatts } = this.inputs
    return watts === null || !maxWatts ? null : (100 * watts) / maxWatts
  }
}

/** Values for the gauge with the rider's own power, below the workout's chart. */
export const playerGauge = (
  player: Pick<WorkoutPlayerViewModel, 'ftp' | 'currentIntervalSummary' | 'tickToDisplay' | 'deviceState' | 'targetPowerSameAsNetApp'>,
): GaugeInputs => ({
  get smoothedPower() {
    return player.deviceState.smoothedPower
  },
  get targetPower() {
    return player.targetPowerSameAsNetApp.rightWatts
  },
  get maxWatts() {
    return 5 * player.ftp
  },
  get intervalStartTick() {
    return player.currentIntervalSummary?.startTick ?? null
  },
  get tick() {
    return player.tickToDisplay
  },
  get averagePower() {
    return player.currentIntervalSummary?.averagePower ?? null
  },
  get showDot() {
    return player.currentIntervalSummary?.isCourseInterval ?? false
  },
})
