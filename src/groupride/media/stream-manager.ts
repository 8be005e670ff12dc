import { computed, makeObservable, observableRef, reaction, runInAction } from 'mobx'
import { systemClock } from '../../core/clock'
import { DisposerBag } from '../../core/disposer-bag'
import type { TaggedLogger, TaggedLoggerFactory } from '../../core/logging/tagged-logger'
import { throttled } from '../../core/throttle'
import type { MemberSettingService } from '../../members/member-settings'
import { AudioInputDevice, AudioOutputDevice, VideoInputDevice } from './devices'
import { pageMedia } from './media-platform'
import { MicLevelStore } from './mic-level'

/** Between two looks at the devices, in milliseconds: one that is plugged in tells of itself several times. */
const lookPeriod = 250

/** The member's own speakers, microphone and camera. They work while somebody watches them; with the last one to go all are let go. */
export class AudioVideoStreamManager {
  readonly speakers: AudioOutputDevice
  readonly microphone: AudioInputDevice
  readonly webcam: VideoInputDevice
  private activeStream: MediaStream | null = null
  private analyser: MicLevelStore | null = null
  readonly #log: TaggedLogger
  #watchers = 0
  #whileWatched = new DisposerBag()

  constructor(
    settings: Pick<MemberSettingService, 'value' | 'addOrUpdate'>,
    loggers: Pick<TaggedLoggerFactory, 'makeTaggedLogger'>,
    private readonly platform = pageMedia,
    private readonly clock = systemClock,
  ) {
    const around = { settings, loggers, platform, clock, isWatched: () => this.#watchers > 0 }
    this.speakers = new AudioOutputDevice(around)
    this.microphone = new AudioInputDevice(around)
    this.webcam = new VideoInputDevice(around)
    this.#log = loggers.makeTaggedLogger('AudioVideoStreamManager')
    makeObservable<this, 'activeStream' | 'analyser'>(this, {
      activeStream: observableRef,
      analyser: observableRef,
      audioTrack: computed,
      videoTrack: computed,
    })
  }

  /** What the others are to hear, if anything. */
  get audioTrack(): MediaStreamTrack | null {
    return this.microphone.isOn ? this.microphone.track : null
  }

  get videoTrack(): MediaStreamTrack | null {
    return this.webcam.track
  }

  /** What is on, for the member to see. */
  get audioVideoStream(): MediaStream | null {
    return this.activeStream
  }

  /** How loud the others hear the member, from 0 to 255. */
  get audioGainLevel(): number {
    return this.analyser?.micLevelBucket ?? 0
  }

  /** The noise gate keeps the microphone silent. */
  get isGating(): boolean {
    return this.microphone.noiseGate.isGating
  }

  /** The noise gate has heard a voice and stays open for a while. */
  get isHolding(): boolean {
    return this.microphone.noiseGate.isHolding
  }

  /** Tells how loud a stream is until that is disposed. */
  measure(stream: MediaStream): MicLevelStore {
    return new MicLevelStore(stream, this.platform.readSpectrum)
  }

  /** Answers a function that ends the watch. */
  watchForMediaDeviceChanges(caller: string): () => void {
    this.#watchers++
    this.#log.logWithoutIndexing(`watchForMediaDeviceChanges caller: ${caller}, remaining-watchers: ${this.#watchers}`)
    if (this.#watchers === 1) this.#begin()
    let isWatching = true
    return () => {
      if (!isWatching) return
      isWatching = false
      this.#watchers--
      this.#log.logWithoutIndexing(`stopWatchingForMediaDeviceChanges caller: ${caller}, remaining-watchers: ${this.#watchers}`)
      if (this.#watchers === 0) this.#end()
    }
  }

  #begin() {
    const { devices } = this.platform
    const look = throttled(
      () => void this.#look().catch((error) => this.#log.log('The devices could not be listed:', error)),
      lookPeriod,
      this.clock,
    )
    devices?.addEventListener('devicechange', look)
    this.#whileWatched = new DisposerBag()
    this.#whileWatched.add(
      () => devices?.removeEventListener('devicechange', look),
      look.cancel,
      reaction(
        () => [this.audioTrack, this.videoTrack].filter((track) => track !== null),
        (tracks) => this.#show(tracks),
      ),
      reaction(
        () => this.audioTrack,
        (track) => this.#measureOwn(track),
      ),
    )
    look()
  }

  #end() {
    this.microphone.end()
    this.webcam.end()
    this.#whileWatched.dispose()
    this.#show([])
    this.#measureOwn(null)
  }

  /** The same stream for as long as something is on: an element that plays it would begin anew with another. */
  #show(tracks: MediaStreamTrack[]) {
    const stream = this.activeStream
    for (const track of stream?.getTracks() ?? []) if (!tracks.includes(track)) stream!.removeTrack(track)
    for (const track of tracks) stream?.addTrack(track)
    if (!stream || !tracks.length) runInAction(() => (this.activeStream = tracks.length ? this.platform.newStream(tracks) : null))
  }

  #measureOwn(track: MediaStreamTrack | null) {
    this.analyser?.dispose()
    const analyser = track && this.measure(this.platform.newStream([track]))
    runInAction(() => (this.analyser = analyser))
  }

  async #look() {
    const { speakers, microphone, webcam } = this
    const before = { cameras: webcam.availableDevices.length, microphones: microphone.availableDevices.length }
    const all = (await this.platform.devices?.enumerateDevices()) ?? []
    if (this.#watchers === 0) return
    const listed = withDefaultsFirst(all)
    runInAction(() => {
      for (const device of [speakers, microphone, webcam]) device.availableDevicesUpdated(listed)
    })
    this.#followCamera(before.cameras)
    this.#followMicrophone(before.microphones)
  }

  #followCamera(before: number) {
    const { availableDevices, isOn, track } = this.webcam
    if (!isOn) return
    const used = availableDevices.find(({ label }) => label === track?.label)
    // Otherwise the new one might count as chosen.
    if (availableDevices.length > before && used) void this.webcam.setActiveMediaDeviceAsync(used.deviceId, true, false)
    else if (availableDevices.length < before && !used) this.webcam.turnOff()
  }

  #followMicrophone(before: number) {
    const { microphone } = this
    const { availableDevices, isOn, track } = microphone
    const label = track?.label.replace('Default - ', '').replace('Communications - ', '')
    const used = availableDevices.find((device) => device.label === label)
    const now = availableDevices.length
    if (isOn && now > before && before > 0) {
      if (used) void microphone.setActiveMediaDeviceAsync(used.deviceId, true, false)
    } else if (isOn && now < before && !used) {
      microphone.turnOff()
      if (now) void microphone.listen()
    } else if (!isOn && ((now && now < before) || (now && !before))) void microphone.listen()
  }
}

/**
 * Without the browser's own entries for the system's choice, which repeat devices; the chosen one leads its kind, since it serves
 * whoever has chosen none.
 */
function withDefaultsFirst(all: readonly MediaDeviceInfo[]): MediaDeviceInfo[] {
  const isDefault = ({ kind, groupId }: MediaDeviceInfo) =>
    all.some((other) => other.deviceId === 'default' && other.kind === kind && other.groupId === groupId)
  const real = all.filter(({ deviceId }) => deviceId !== 'default' && deviceId !== 'communications')
  return [...real.filter(isDefault), ...real.filter((device) => !isDefault(device))]
}
