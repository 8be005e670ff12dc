import { hasSensorData, type RiderSample } from '../devices/protocols/rider-signal'

/** In seconds. */
const longestSilence = 60

/** A rider who leaves the bike for hours doesn't fill the ride's file: a pause is recorded until a minute after the last reading. */
export class PausedRecordingGate {
  #consecutiveSignalFreeSamples = 0

  /** A pause begins. */
  startSegment() {
    this.#consecutiveSignalFreeSamples = 0
  }

  shouldRecord(sample: RiderSample): boolean {
    this.#consecutiveSignalFreeSamples = hasSensorData(sample, 'any-reading') ? 0 : this.#consecutiveSignalFreeSamples + 1
    return this.#consecutiveSignalFreeSamples <= longestSilence
  }
}
