import { hasSensorData, type RiderSample } from '../devices/protocols/rider-signal'

/** Seconds without readings after which a pause is no longer recorded. */
const longestSilence = 60

/**
 * Limits the recording of pauses: it ends a minute after the last reading, so that a rider who leaves for hours doesn't fill
 * the ride's file.
 */
export class PausedRecordingGate {
  #consecutiveSignalFreeSamples = 0

  /** Starts counting again at the beginning of a pause. */
  startSegment() {
    this.#consecutiveSignalFreeSamples = 0
  }

  shouldRecord(sample: RiderSample): boolean {
    this.#consecutiveSignalFreeSamples = hasSensorData(sample, 'any-reading') ? 0 : this.#consecutiveSignalFreeSamples + 1
    return this.#consecutiveSignalFreeSamples <= longestSilence
  }
}
