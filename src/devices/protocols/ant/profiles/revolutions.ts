import { makeObservable, observable } from 'mobx'
import type { Clock } from '../../../../core/clock'
import { AntDeviceType } from '../../../../domain/devices/identity'
import { readLittleEndian } from '../../bytes'
import { type AntParsedMessage, isMainDataPage } from '../data-messages'
import { type AntProfile, batteryLevelOf, SelfDescribingProfile } from './profile'

/** How far a counter has advanced between two values, if it returns to 0 at `range`. */
export const counted = (value: number, before: number, range: number): number => (value - before + range) % range

/** If a sensor reports no new revolution for this many milliseconds, the rider has stopped. */
const stoppedAfterMs = 4000
/**
 * Milliseconds after which two readings of a sensor can't be compared any more: its time counter returns to 0 every 64
 * s, and after a longer pause it's unknown how often it did.
 */
const comparableForMs = 63_000

/** Computes revolutions per minute from a sensor's counters of time and revolutions. */
class RevolutionCounter {
  #last?: { readonly eventTime: number; readonly count: number; readonly at: number }
  #rpm?: number
  /**
   * True after the rider has stopped. The time of the next revolution then includes the pause, so it says nothing about
   * the present cadence.
   */
  #hasStopped = false

  constructor(private readonly clock: Pick<Clock, 'now'>) {}

  /** Reads four bytes of a sensor's message: the time of the last revolution in units of 1/1024 s, and the number of revolutions. */
  read(bytes: readonly number[]): number | undefined {
    const eventTime = readLittleEndian(bytes.slice(0, 2))
    const count = readLittleEndian(bytes.slice(2, 4))
    const at = this.clock.now()
    const last = this.#last
    const pause = last ? at - last.at : Number.POSITIVE_INFINITY
    if (last?.eventTime === eventTime) {
      if (pause >= stoppedAfterMs) {
        this.#hasStopped = true
        this.#rpm = 0
      }
      return this.#rpm
    }
    const hadStopped = this.#hasStopped
    this.#last = { eventTime, count, at }
    this.#hasStopped = false
    if (!last || pause > comparableForMs) return undefined
    if (hadStopped) return this.#rpm
    const seconds = counted(eventTime, last.eventTime, 0x10000) / 1024
    this.#rpm = Math.round((60 * counted(count, last.count, 0x10000)) / seconds)
    return this.#rpm
  }
}

const battery = { page: 4, levelOf: (page: readonly number[]) => batteryLevelOf(page[3]!) }

/** Values of a cadence sensor at the crank or a speed sensor at the wheel. */
export class AntRevolutionsProfile extends SelfDescribingProfile {
  rpm: number | undefined = undefined
  readonly #counter: RevolutionCounter

  constructor(
    private readonly sensor: AntDeviceType.BicycleCadence_0x7A | AntDeviceType.BicycleSpeed_0x7B,
    clock: Pick<Clock, 'now'>,
  ) {
    super(sensor, battery)
    this.#counter = new RevolutionCounter(clock)
    makeObservable(this, { rpm: observable })
  }

  protected measure({ pageReading, payload }: AntParsedMessage) {
    if (!isMainDataPage(pageReading)) return
    const rpm = this.#counter.read(payload.slice(4, 8))
    // After a pause of more than a minute, nothing can be computed from the first revolution. A cadence sensor then has no value until its
    // next message, while a speed sensor keeps its last one.
    if (rpm !== undefined || this.sensor === AntDeviceType.BicycleCadence_0x7A) this.rpm = rpm
  }
}

/** Values of a combined speed and cadence sensor. Its messages have no page numbers, only values. */
export class AntSpeedCadenceProfile implements AntProfile {
  crankRpm: number | undefined = undefined
  wheelRpm: number | undefined = undefined
  readonly #crank: RevolutionCounter
  readonly #wheel: RevolutionCounter

  constructor(clock: Pick<Clock, 'now'>) {
    this.#crank = new RevolutionCounter(clock)
    this.#wheel = new RevolutionCounter(clock)
    makeObservable(this, { crankRpm: observable, wheelRpm: observable })
  }

  take({ deviceTypeId, payload }: AntParsedMessage) {
    if (deviceTypeId !== AntDeviceType.BicycleSpeedAndCadence_0x79) return
    this.crankRpm = this.#crank.read(payload.slice(0, 4)) ?? this.crankRpm
    this.wheelRpm = this.#wheel.read(payload.slice(4, 8)) ?? this.wheelRpm
  }
}
