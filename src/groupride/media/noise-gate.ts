import { computed, makeObservable, observable, observableRef, reaction, runInAction } from 'mobx'
import type { Clock } from '../../core/clock'
import type { MemberSettingService } from '../../members/member-settings'
import { DeviceSettingKey } from '../../members/setting-keys'
import { stopTracks } from './media-platform'
import type { ReadSpectrum } from './spectrum'

/** Recent amplitudes of one frequency bin. */
interface Bin {
  /** Largest amplitude before the newest. */
  max: number
  amplitudes: readonly number[]
  /** How much the loudness of this frequency changed from one block of sound to the next, without the newest block. */
  variances: readonly number[]
}

/** Range of frequencies in hertz in which the noise gate looks for voices. */
const heard = { from: 150, to: 12_000 }
/** Number of sound blocks whose loudness the noise gate remembers. */
const memory = 60
/** Number of sound blocks that the noise gate must have heard before it may mute the microphone. */
const fewestBlocks = 20
/** Number of sound blocks for which the noise gate remembers how many frequencies became louder. That shows when a voice begins. */
const jumpMemory = 6
/** Milliseconds for which the microphone stays on after a voice, so that it isn't muted between two sentences. */
const holdTime = 3000

/**
 * Sound whose loudness varies less than this counts as steady noise. Muting the microphone soon after a voice needs steadier sound than
 * muting it later.
 */
const steady = { close: 15, endHold: 10 }
const jump = 9

/**
 * Mutes the microphone while there is only steady noise, such as from a fan. It turns on when a voice begins, and stays on for at least
 * three seconds after it.
 */
export class NoiseGate {
  private isClosed = false
  /** True while the microphone is kept on because there was a voice a moment ago. */
  isHolding = false
  isRunning = false
  private stream: MediaStream | null = null
  #bins: Bin[] = []
  #jumpScores: readonly number[] = []
  #endHold = () => {}
  #stopReading = () => {}
  readonly #stopFollowing: () => void

  constructor(
    private readonly settings: Pick<MemberSettingService, 'value'>,
    private readonly readSpectrum: ReadSpectrum,
    private readonly clock: Clock,
  ) {
    makeObservable<this, 'isClosed' | 'stream'>(this, {
      isClosed: observable,
      isHolding: observable,
      isRunning: observable,
      stream: observableRef,
      enabled: computed,
      isGating: computed,
    })
    this.#stopFollowing = reaction(
      () => this.enabled && this.stream,
      (stream) => (stream ? this.#start(stream) : this.#stop()),
    )
  }

  get enabled(): boolean {
    return this.settings.value(DeviceSettingKey.NoiseGateEnabled) && this.#threshold > 0
  }

  /** True if the microphone has to be muted, since there is only steady noise. */
  get isGating(): boolean {
    return this.enabled && this.isClosed
  }

  /** Sets the sound to analyse. It must be a separate copy of the microphone's stream: the original is silent while it's muted. */
  setStream(stream: MediaStream | null) {
    stopTracks(this.stream)
    runInAction(() => (this.stream = stream))
  }

  dispose() {
    this.#stopFollowing()
    this.#stop()
    this.setStream(null)
  }

  get #threshold(): number {
    return this.settings.value(DeviceSettingKey.NoiseGateThreshold)
  }

  get #sensitivity() {
    return (20 - this.#threshold) / 20
  }

  #start(stream: MediaStream) {
    this.#stop()
    runInAction(() => (this.isRunning = true))
    this.#stopReading = this.readSpectrum(stream, { transformSize: 256, maxDecibels: -30 }, (bins, width) => this.#hear(bins, width))
  }

  #stop() {
    this.#stopReading()
    this.#endHold()
    this.#bins = []
    runInAction(() => (this.isRunning = this.isHolding = this.isClosed = false))
  }

  #hear(bins: Uint8Array, width: number) {
    const voice = bins.subarray(Math.floor(heard.from / width), Math.ceil(heard.to / width))
    this.#bins = Array.from(voice, (amplitude, index) => after(this.#bins[index], amplitude))
    if (this.isHolding || (this.#bins[0]?.amplitudes.length ?? 0) < fewestBlocks) return
    if (!this.isClosed && this.#variance() < steady.close) runInAction(() => (this.isClosed = true))
    else if (this.isClosed && this.#hasJumped()) this.#hold()
  }

  #hold() {
    runInAction(() => {
      this.isClosed = false
      this.isHolding = true
    })
    this.#endHold()
    this.#endHold = this.clock.after(holdTime, () => {
      if (this.#variance() >= steady.endHold) return this.#hold()
      runInAction(() => {
        this.isClosed = true
        this.isHolding = false
      })
    })
  }

  /** How much the loudness varies, averaged over all frequencies. Steady noise has a low value. */
  #variance() {
    const ranges = this.#bins.map(({ variances }) => Math.max(...variances) - Math.min(...variances))
    return (ranges.reduce((sum, range) => sum + range, 0) / ranges.length) * this.#sensitivity
  }

  /** True if many frequencies have become louder, as at the beginning of a voice. */
  #hasJumped() {
    const score = this.#bins.filter(({ max, amplitudes }) => amplitudes.at(-1)! > max || isRising(amplitudes.slice(-5))).length
    this.#jumpScores = [...this.#jumpScores, score].slice(-jumpMemory)
    // With a fan's noise, the number of frequencies that became louder changes a little at random. If an unchanged number counted as
    // rising, the microphone would turn on every few seconds.
    const growth = isRising(this.#jumpScores, 1) ? score - this.#jumpScores[0]! : 0
    return (score + growth) * this.#sensitivity > jump
  }
}

function after(bin: Bin | undefined, amplitude: number): Bin {
  if (!bin) return { max: amplitude, amplitudes: [amplitude], variances: [0] }
  const amplitudes = bin.amplitudes.slice(-memory)
  const variance = Math.abs(amplitudes.at(-1)! - (amplitudes.at(-2) ?? 0))
  return {
    max: Math.max(...amplitudes),
    amplitudes: [...amplitudes, amplitude],
    variances: [...bin.variances.slice(-memory), variance],
  }
}

function isRising(values: readonly number[], smallestStep = 0): boolean {
  if (values.length === 2 || values.every((value) => value === 0)) return false
  return values.every((value, index) => index === 0 || value - values[index - 1]! >= smallestStep)
}
