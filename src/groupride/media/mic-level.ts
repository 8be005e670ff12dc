import { makeObservable, observable, runInAction } from 'mobx'
import { readSpectrum } from './spectrum'

/**
 * Measures how loud a sound stream is. A stream from another rider can only be measured while an audio element plays it, even if that is
 * muted.
 */
export class MicLevelStore {
  /** Loudness from 0 to 255. */
  micLevelBucket = 0
  readonly dispose: () => void

  constructor(stream: MediaStream, read = readSpectrum) {
    makeObservable(this, { micLevelBucket: observable })
    this.dispose = read(stream, { transformSize: 32, maxDecibels: -35 }, (bins) => {
      const level = Math.round(bins.reduce((sum, bin) => sum + bin, 0) / bins.length)
      runInAction(() => (this.micLevelBucket = level))
    })
  }
}
