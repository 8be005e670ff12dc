import type { DecodedRecord } from './layout'

// Computes the cadence from sensors' counters: they send the number of revolutions and the time of the last one.

interface Sample {
  readonly revolutions: number
  /** Time in seconds. */
  readonly time: number
}

interface Counter {
  /** Name of the record's property for the result. */
  readonly prop: 'crankRpm' | 'wheelRpm'
  readonly sample: (record: DecodedRecord) => Sample | undefined
  /** Values at which the counters wrap around to 0. */
  readonly range: Sample
  /** Counters to compare the first sample with. Without it the first sample has no result. */
  readonly start?: Sample
}

/** Time in milliseconds without a new revolution after which the rider has stopped. */
const staleMs = 3000

const crank = (record: DecodedRecord) => sampleOf(record.crankRevolutionData, 'cumulativeCrankRevolutions', 'lastCrankEventTime')
const wheel = (record: DecodedRecord) => sampleOf(record.wheelRevolutionData, 'cumulativeWheelRevolutions', 'lastWheelEventTime')

function sampleOf(data: DecodedRecord | undefined, revolutions: string, time: string): Sample | undefined {
  return data?.[revolutions] === undefined || data[time] === undefined ? undefined : { revolutions: data[revolutions], time: data[time] }
}

const zero: Sample = { revolutions: 0, time: 0 }

export const speedAndCadenceCounters: readonly Counter[] = [
  { prop: 'crankRpm', sample: crank, range: { revolutions: 2 ** 16, time: 64 }, start: zero },
  { prop: 'wheelRpm', sample: wheel, range: { revolutions: 2 ** 32, time: 64 }, start: zero },
]

/** Counters of power meters. Their wheel time has steps half as long as usual, so it wraps around after 32 s. */
export const powerCounters: readonly Counter[] = [
  { prop: 'crankRpm', sample: crank, range: { revolutions: 2 ** 16, time: 64 } },
  { prop: 'wheelRpm', sample: wheel, range: { revolutions: 2 ** 32, time: 32 } },
]

/** Converts the counters of one sensor to revolutions per minute. */
export class CscInterpreter {
  #rpm?: number
  #previous?: Sample
  #lastAdvance?: number
  /** True after a stop. The next revolution then includes the pause, so it says nothing about the present cadence. */
  #hasStopped = false

  constructor(private readonly counter: Counter) {
    this.#previous = counter.start
  }

  /** Adds the revolutions per minute to the record. Undefined until there are two samples to compare. */
  augment(record: DecodedRecord, now: number) {
    const sample = this.counter.sample(record)
    if (sample && this.#previous) {
      const [revolutions, time] = (['revolutions', 'time'] as const).map((part) => {
        const difference = sample[part] - this.#previous![part]
        return difference < 0 ? difference + this.counter.range[part] : difference
      }) as [number, number]
      if (revolutions > 0 && time > 0) {
        this.#rpm = this.#hasStopped ? 0 : (60 * revolutions) / time
        this.#hasStopped = false
        this.#lastAdvance = now
      } else this.#rpm ??= 0
    }
    this.#previous = sample ?? this.#previous
    if (this.#lastAdvance !== undefined && now - this.#lastAdvance >= staleMs) {
      this.#rpm = 0
      this.#hasStopped = true
    }
    record[this.counter.prop] = this.#rpm
  }
}
