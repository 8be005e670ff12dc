export interface SpectrumOptions {
  /** Number of sound samples that are analysed together. The result has half as many frequencies. */
  transformSize: number
  /** Loudness in decibels that is reported as 255, the highest value. -100 dB is reported as 0. */
  maxDecibels: number
}

/** Regularly reports how loud each frequency of a sound stream is, as a byte. Returns a function that stops it. */
export type ReadSpectrum = (
  stream: MediaStream,
  options: SpectrumOptions,
  tell: (bins: Uint8Array<ArrayBuffer>, binWidth: number) => void,
) => () => void

/** Milliseconds between two reports. Chromium processes sound in blocks of this length. */
const blockTime = 46

/** The browser's audio context. All sound streams share it, since each context has its own thread. */
let context: AudioContext | undefined
let readers = 0

export const readSpectrum: ReadSpectrum = (stream, { transformSize, maxDecibels }, tell) => {
  // The sound is only analysed, not played, so no speakers are needed.
  const ours = (context ??= new AudioContext({ sinkId: { type: 'none' } } as AudioContextOptions))
  const source = ours.createMediaStreamSource(stream)
  const analyser = new AnalyserNode(ours, { fftSize: transformSize, maxDecibels, minDecibels: -100, smoothingTimeConstant: 0.8 })
  source.connect(analyser)
  readers++
  const bins = new Uint8Array(analyser.frequencyBinCount)
  let heardUntil = 0
  const timer = setInterval(() => {
    // On a busy computer the sound sometimes pauses. Reporting the same block of sound twice would look as if all frequencies had become
    // louder.
    if (ours.currentTime - heardUntil < blockTime / 2000) return
    heardUntil = ours.currentTime
    analyser.getByteFrequencyData(bins)
    tell(bins, ours.sampleRate / transformSize)
  }, blockTime)
  let isOver = false
  return () => {
    if (isOver) return
    isOver = true
    clearInterval(timer)
    source.disconnect()
    if (--readers > 0) return
    context = undefined
    void ours.close()
  }
}
