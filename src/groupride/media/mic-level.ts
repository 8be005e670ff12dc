import { makeObservable, observable, runInAction } from 'mobx'
import { readSpectrum } from './spectrum'

/** How loud a stream is. Of a received one it hears something only while an element plays it, muted or not. */
export class MicLevelStore {
  /** From 0 to 255. */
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
