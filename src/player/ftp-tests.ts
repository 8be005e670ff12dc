import { makeAutoObservable } from 'mobx'
import type { WorkoutInterval } from '../domain/workouts/workout-text'
import type { RecordedTick } from './interval-summaries'

type Powers = readonly Pick<RecordedTick, 'power'>[]

/** Times in seconds. */
const warmup = 300
const minute = 60
const fiveMinutes = 300
const shortestRampTest = 480

export const hasEnoughRampTestData = (ticks: Powers): boolean => ticks.length >= shortestRampTest

export const isValidFtp = (ftp: number | null | undefined): ftp is number => ftp != null && ftp >= 1 && ftp <= 1000

/**
 * Computes the rider's new FTP in whole watts from a ramp test. `basedOnFtp` is the old FTP, from which the test's target powers were
 * computed. -1 if the test was too short.
 */
export const calculateRampTestFtp = (basedOnFtp: number, ticks: Powers): number => new BestMinute(ticks).ftp(basedOnFtp)

/** Computes the rider's new FTP from the average power in the workout's test intervals. `explanation` says in the log why there is none. */
export function calculateFtpFromNonRampTest(
  ftpMultiplier: number,
  testIntervals: readonly Pick<WorkoutInterval, 'start' | 'end'>[],
  ticks: readonly Pick<RecordedTick, 'ticks' | 'power'>[],
): { ftp: number | null; explanation: string | null } {
  const without = (reason: string) => ({ ftp: null, explanation: `Returned null since ${reason}` })
  if (!testIntervals.length) return without('no test intervals.')
  const averages = testIntervals.map(({ start, end }) => {
    const powers = ticks.flatMap(({ ticks: tick, power }) => (tick >= start && tick < end && power !== null ? [power] : []))
    return powers.length ? Math.round(sum(powers) / powers.length) : 0
  })
  if (averages.includes(0)) return without('a test interval had 0 average power.')
  const ftp = Math.floor((ftpMultiplier * sum(averages)) / averages.length)
  return ftp > 0 ? { ftp, explanation: null } : without(`the calculated average was ${ftp}`)
}

/** Computes in each second of a ramp test which FTP the rider would get if the test ended now. */
export class RampTestFtpTracker {
  /** FTP in watts that the rider would get if the test ended now. */
  suggestedFtp?: number = undefined
  ftpFinalized = false
  #best?: BestMinute

  constructor() {
    makeAutoObservable(this)
  }

  onTick(ticks: Powers, ftp: number) {
    if (this.ftpFinalized) return
    if (!this.#best?.canReadOn(ticks)) this.#best = new BestMinute(ticks)
    const suggested = this.#best.readOn().ftp(ftp)
    this.suggestedFtp = isValidFtp(suggested) ? suggested : undefined
  }

  /** Called when the rider has accepted or rejected the new FTP. From now on it doesn't change. */
  setFinalFtp(ftp: number) {
    this.ftpFinalized = true
    this.suggestedFtp = ftp
  }
}

/**
 * Finds the minute of a ramp test with the highest power after the warmup. Each second is read only once, so that long tests don't take
 * longer.
 */
class BestMinute {
  #next = 0
  #last: Powers[number] | undefined
  /** Sum of the power readings in the last minute. */
  #current = 0
  #best = 0
  #end = 0

  constructor(private readonly ticks: Powers) {
    this.readOn()
  }

  /** True if the ride has only got new seconds since the last call. False if earlier ones were removed or replaced. */
  canReadOn(ticks: Powers): boolean {
    return ticks === this.ticks && this.#last === ticks[this.#next - 1]
  }

  readOn(): this {
    for (; this.#next < this.ticks.length; this.#next++) {
      const at = this.#next
      this.#last = this.ticks[at]
      if (at < warmup) continue
      this.#current += this.#power(at) - (at < warmup + minute ? 0 : this.#power(at - minute))
      if (at < warmup + minute - 1 || this.#current < this.#best) continue
      this.#best = this.#current
      this.#end = at
    }
    return this
  }

  /**
   * Computes the FTP: three quarters of the power of the best minute. If that minute was much harder than the five minutes that end with
   * it, half of the difference beyond 12 % of the old FTP is subtracted.
   */
  ftp(basedOnFtp: number): number {
    if (!hasEnoughRampTestData(this.ticks)) return -1
    const best = this.#best / minute
    const before = sum(Array.from({ length: fiveMinutes }, (_, index) => this.#power(this.#end - index))) / fiveMinutes
    return Math.round(0.75 * best - Math.max(0, best - before - 0.12 * basedOnFtp) / 2)
  }

  #power(at: number): number {
    return this.ticks[at]!.power ?? 0
  }
}

const sum = (values: readonly number[]) => values.reduce((total, value) => total + value, 0)
