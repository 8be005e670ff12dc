import { hasSensorData, type RiderSample } from '../devices/protocols/rider-signal'

/** While a ride is paused, recording stops after this many seconds without sensor readings. */
const longestSilence = 60

/**
 * Decides how long a paused ride is recorded: until a minute after the last sensor reading, so that a rider who leaves for hours doesn't
 * fill the ride's file.
 */
export class PausedRecordingGate {
  #consecutiveSignalFreeSamples = 0

  /** Called when the ride is paused. The time without sensor readings counts from now. */
  startSegment() {
    this.#consecutiveSignalFreeSamples = 0
  }

  shouldRecord(sample: RiderSample): boolean {
    this.#consecutiveSignalFreeSamples = hasSensorData(sample, 'any-reading') ? 0 : this.#consecutiveSignalFreeSamples + 1
    return this.#consecutiveSignalFreeSamples <= longestSilence
  }
}
