export interface SpectrumOptions {
  /** Number of samples in a transform. There are half as many bins. */
  transformSize: number
  /** Loudness in decibels that is reported as 255. -100 dB is 0. */
  maxDecibels: number
}

/** Reports the loudness of each frequency in a stream, one byte for each bin. Returns a function that stops it. */
export type ReadSpectrum = (
  stream: MediaStream,
  options: SpectrumOptions,
  tell: (bins: Uint8Array<ArrayBuffer>, binWidth: number) => void,
) => () => void

/** Milliseconds between two readings: the length of the blocks in which Chromium processes sound. */
const blockTime = 46

/** Audio context that all readers share, since each context has its own thread. */
let context: AudioContext | undefined
let readers = 0

export const readSpectrum: ReadSpectrum = (stream, { transformSize, maxDecibels }, tell) => {
  // The context only analyses sound, so it needs no output device.
  const ours = (context ??= new AudioContext({ sinkId: { type: 'none' } } as AudioContextOptions))
  const source = ours.createMediaStreamSource(stream)
  const analyser = new AnalyserNode(ours, { fftSize: transformSize, maxDecibels, minDecibels: -100, smoothingTimeConstant: 0.8 })
  source.connect(analyser)
  readers++
  const bins = new Uint8Array(analyser.frequencyBinCount)
  let heardUntil = 0
  const timer = setInterval(() => {
    // On a busy computer the sound sometimes pauses. Reading the same block twice would look like a rise in all frequencies.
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
