import type { DecodedRecord } from './layout'

// Sensors don't send a cadence. They count revolutions, and tell when the last one was complete.

interface Sample {
  readonly revolutions: number
  /** In seconds. */
  readonly time: number
}

interface Counter {
  /** The property for the result. */
  readonly prop: 'crankRpm' | 'wheelRpm'
  readonly sample: (record: DecodedRecord) => Sample | undefined
  /** Where the counts begin anew. */
  readonly range: Sample
  /** Before the first value. */
  readonly start?: Sample
}

/** Without a new revolution for so long, the rider has stopped. */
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

/** Power meters count the wheel's time in halves of the usual steps. */
export const powerCounters: readonly Counter[] = [
  { prop: 'crankRpm', sample: crank, range: { revolutions: 2 ** 16, time: 64 } },
  { prop: 'wheelRpm', sample: wheel, range: { revolutions: 2 ** 32, time: 32 } },
]

/** Turns one sensor's counts into revolutions a minute. */
export class CscInterpreter {
  #rpm?: number
  #previous?: Sample
  #lastAdvance?: number
  /** The next revolution then began before the stop, and its time says nothing of how the rider pedals now. */
  #hasStopped = false

  constructor(private readonly counter: Counter) {
    this.#previous = counter.start
  }

  /** Adds the result to the record; it has none before there is something to compare. */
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
