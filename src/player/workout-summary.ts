import { makeObservable, observableRef, runInAction } from 'mobx'
import type { TaggedLogger } from '../core/logging/tagged-logger'
import type { RecordedTick } from './interval-summaries'

/** The totals of a ride so far. */
export interface WorkoutTotals {
  readonly tss: number
  readonly totalKJ: number
  /** In watts. */
  readonly normalizedPower: number
  readonly avgPower: number
}

/** In seconds. */
const rollingAverage = 30

const nothing = { powerPointCount: 0, effectivePointCount: 0, accumulatedPower: 0, accumulatedRollingAverageToFourth: 0 }

/** Keeps the totals of a ride up to date. A second costs the same in any hour. */
export class WorkoutSummary {
  summary: WorkoutTotals = { tss: 0, totalKJ: 0, normalizedPower: 0, avgPower: 0 }
  #sums = { ...nothing }

  constructor(private readonly log: Pick<TaggedLogger, 'logWithIndexing'>) {
    makeObservable(this, { summary: observableRef })
  }

  /** The newest one has been added. */
  onTick(ticks: readonly RecordedTick[], ftp: number) {
    if (!ticks.length) {
      return this.log.logWithIndexing('onTick was called with an empty ticks array. This probably indicates a bug in seek.')
    }
    this.#add(ticks, ticks.length - 1)
    this.#summarize(ftp)
  }

  /** Some were taken away. */
  onTicksAltered(ticks: readonly RecordedTick[], ftp: number) {
    this.#sums = { ...nothing }
    for (let index = 0; index < ticks.length; index++) this.#add(ticks, index)
    this.#summarize(ftp)
  }

  #add(ticks: readonly RecordedTick[], newest: number) {
    const sums = this.#sums
    const { ticks: tick, power, leftTargetPower, rightTargetPower, speed, cadence, heartRate } = ticks[newest]!
    if (newest > 0 && ticks[newest - 1]!.ticks >= tick) throw new Error('ticks array must be strictly increasing')
    if (power || leftTargetPower || rightTargetPower || speed || cadence || heartRate) sums.effectivePointCount++
    if (!power) return
    sums.powerPointCount++
    sums.accumulatedPower += power
    let [sum, count] = [0, 0]
    for (let index = newest; index >= 0 && ticks[index]!.ticks > tick - rollingAverage; index--) {
      sum += ticks[index]!.power ?? 0
      count++
    }
    sums.accumulatedRollingAverageToFourth += (sum / count) ** 4
  }

  #summarize(ftp: number) {
    const { powerPointCount, effectivePointCount, accumulatedPower, accumulatedRollingAverageToFourth } = this.#sums
    const hasPower = accumulatedRollingAverageToFourth > 0.01
    const normalizedPower = hasPower ? Math.round((accumulatedRollingAverageToFourth / powerPointCount) ** 0.25) : 0
    const intensityFactor = ftp > 0 ? normalizedPower / ftp : 0
    const summary = {
      // An hour at the rider's FTP is 100.
      tss: Math.round((powerPointCount * intensityFactor ** 2) / 36),
      totalKJ: Math.round(accumulatedPower / 1000),
      normalizedPower,
      avgPower: effectivePointCount ? Math.round(accumulatedPower / effectivePointCount) : 0,
    }
    runInAction(() => (this.summary = summary))
  }
}
