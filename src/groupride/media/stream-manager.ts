import { computed, makeObservable, observableRef, reaction, runInAction } from 'mobx'
import { systemClock } from '../../core/clock'
import { DisposerBag } from '../../core/disposer-bag'
import type { TaggedLogger, TaggedLoggerFactory } from '../../core/logging/tagged-logger'
import { throttled } from '../../core/throttle'
import type { MemberSettingService } from '../../members/member-settings'
import { AudioInputDevice, AudioOutputDevice, VideoInputDevice } from './devices'
import { pageMedia } from './media-platform'
import { MicLevelStore } from './mic-level'

/** Milliseconds between two checks of the device list, as plugging in one device causes several events. */
const lookPeriod = 250

/**
 * The member's speakers, microphone and camera. They only work while there is a watcher: when the last one stops, all devices
 * are released.
 */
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

  /** Sound that is sent to the others. Null while the microphone is off. */
  get audioTrack(): MediaStreamTrack | null {
    return this.microphone.isOn ? this.microphone.track : null
  }

  get videoTrack(): MediaStreamTrack | null {
    return this.webcam.track
  }

  /** Stream of the devices that are on, for the member's own card. */
  get audioVideoStream(): MediaStream | null {
    return this.activeStream
  }

  /** Loudness of the sound that is sent, from 0 to 255. */
  get audioGainLevel(): number {
    return this.analyser?.micLevelBucket ?? 0
  }

  /** True while the noise gate mutes the microphone. */
  get isGating(): boolean {
    return this.microphone.noiseGate.isGating
  }

  /** True while the noise gate is held open after a voice. */
  get isHolding(): boolean {
    return this.microphone.noiseGate.isHolding
  }

  /** Measures how loud a stream is. Dispose the result to stop it. */
  measure(stream: MediaStream): MicLevelStore {
    return new MicLevelStore(stream, this.platform.readSpectrum)
  }

  /** Keeps the devices working until the returned function is called. */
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

  /** Updates the member's stream. The same object is kept while any device is on, since an element would restart with a new one. */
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
    // Set the used camera as the chosen one, as the new one might take its place otherwise.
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
 * Removes the browser's entries for the system's default, which repeat real devices, and puts the default device first. It's
 * used if the member has chosen none.
 */
function withDefaultsFirst(all: readonly MediaDeviceInfo[]): MediaDeviceInfo[] {
  const isDefault = ({ kind, groupId }: MediaDeviceInfo) =>
    all.some((other) => other.deviceId === 'default' && other.kind === kind && other.groupId === groupId)
  const real = all.filter(({ deviceId }) => deviceId !== 'default' && deviceId !== 'communications')
  return [...real.filter(isDefault), ...real.filter((device) => !isDefault(device))]
}
