import type { DecodedRecord } from './layout'

// Computes revolutions per minute from a sensor's counters: sensors send the number of revolutions and the time of the last one.

interface Sample {
  readonly revolutions: number
  /** Time in seconds. */
  readonly time: number
}

interface Counter {
  /** Name of the property in which the computed revolutions per minute are stored. */
  readonly prop: 'crankRpm' | 'wheelRpm'
  readonly sample: (record: DecodedRecord) => Sample | undefined
  /** Values at which the sensor's counters return to 0. */
  readonly range: Sample
  /**
   * Values of the counters with which the sensor's first message is compared. Without them nothing can be computed
   * before the second message.
   */
  readonly start?: Start
}

interface Start extends Sample {
  /**
   * Highest plausible average since the sensor was switched on, in revolutions per minute. A higher one means that the
   * sensor's time has returned to 0 since then, which it does each minute.
   */
  readonly highestAverage: number
}

/** If a sensor reports no new revolution for this many milliseconds, the rider has stopped. */
const staleMs = 3000

const crank = (record: DecodedRecord) => sampleOf(record.crankRevolutionData, 'cumulativeCrankRevolutions', 'lastCrankEventTime')
const wheel = (record: DecodedRecord) => sampleOf(record.wheelRevolutionData, 'cumulativeWheelRevolutions', 'lastWheelEventTime')

function sampleOf(data: DecodedRecord | undefined, revolutions: string, time: string): Sample | undefined {
  return data?.[revolutions] === undefined || data[time] === undefined ? undefined : { revolutions: data[revolutions], time: data[time] }
}

export const speedAndCadenceCounters: readonly Counter[] = [
  {
    prop: 'crankRpm',
    sample: crank,
    range: { revolutions: 2 ** 16, time: 64 },
    start: { revolutions: 0, time: 0, highestAverage: 120 },
  },
  {
    prop: 'wheelRpm',
    sample: wheel,
    range: { revolutions: 2 ** 32, time: 64 },
    start: { revolutions: 0, time: 0, highestAverage: 300 },
  },
]

/**
 * Counters of power meters for turns of crank and wheel. The wheel's time has steps half as long as usual, so its
 * counter returns to 0 after 32 s.
 */
export const powerCounters: readonly Counter[] = [
  { prop: 'crankRpm', sample: crank, range: { revolutions: 2 ** 16, time: 64 } },
  { prop: 'wheelRpm', sample: wheel, range: { revolutions: 2 ** 32, time: 32 } },
]

/** Computes revolutions per minute from the counters of one sensor. */
export class CscInterpreter {
  #rpm?: number
  #previous?: Sample
  /** Time of the previous sample in milliseconds. */
  #sampledAt = Number.POSITIVE_INFINITY
  #lastAdvance?: number
  /**
   * True after the rider has stopped or the sensor was silent for long. The time of the next revolution then includes
   * the pause, so it says nothing about the present cadence.
   */
  #hasStopped = false

  constructor(private readonly counter: Counter) {
    this.#previous = counter.start
  }

  /** Adds the revolutions per minute to a sensor's decoded message. Undefined until there are two messages to compare. */
  augment(record: DecodedRecord, now: number) {
    const sample = this.counter.sample(record)
    // The sensor's time may have returned to 0 several times since the previous sample.
    if (now - this.#sampledAt >= this.counter.range.time * 1000) this.#hasStopped = true
    if (sample && this.#previous) {
      const [revolutions, time] = (['revolutions', 'time'] as const).map((part) => {
        const difference = sample[part] - this.#previous![part]
        return difference < 0 ? difference + this.counter.range[part] : difference
      }) as [number, number]
      if (revolutions > 0 && time > 0) {
        const rpm = (60 * revolutions) / time
        const { start } = this.counter
        const isPlausible = this.#previous !== start || rpm <= start.highestAverage
        this.#rpm = this.#hasStopped ? 0 : isPlausible ? rpm : undefined
        this.#hasStopped = false
        this.#lastAdvance = now
      } else this.#rpm ??= 0
    }
    if (sample) {
      this.#previous = sample
      this.#sampledAt = now
    }
    if (this.#lastAdvance !== undefined && now - this.#lastAdvance >= staleMs) {
      this.#rpm = 0
      this.#hasStopped = true
    }
    record[this.counter.prop] = this.#rpm
  }
}
