export interface SpectrumOptions {
  /** Samples that are looked at together. There are half as many bins. */
  transformSize: number
  /** From which loudness on a bin is 255. It's 0 at -100 dB. */
  maxDecibels: number
}

/** Tells how loud each frequency of a stream is, a byte for each bin, until the answered function is called. */
export type ReadSpectrum = (
  stream: MediaStream,
  options: SpectrumOptions,
  tell: (bins: Uint8Array<ArrayBuffer>, binWidth: number) => void,
) => () => void

/** Between two readings, in milliseconds: as long as the blocks in which Chromium handles sound. */
const blockTime = 46

/** One for all who read: each has a thread of its own. */
let context: AudioContext | undefined
let readers = 0

export const readSpectrum: ReadSpectrum = (stream, { transformSize, maxDecibels }, tell) => {
  // Nothing is to be heard of it, so it needs no speakers.
  const ours = (context ??= new AudioContext({ sinkId: { type: 'none' } } as AudioContextOptions))
  const source = ours.createMediaStreamSource(stream)
  const analyser = new AnalyserNode(ours, { fftSize: transformSize, maxDecibels, minDecibels: -100, smoothingTimeConstant: 0.8 })
  source.connect(analyser)
  readers++
  const bins = new Uint8Array(analyser.frequencyBinCount)
  let heardUntil = 0
  const timer = setInterval(() => {
    // On a busy computer sound stands still for moments. Heard twice, it would seem to rise in all frequencies.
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
