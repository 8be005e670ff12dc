import { autorun, computed, makeObservable, observable, observableRef, reaction, runInAction } from 'mobx'
import type { Clock } from '../../core/clock'
import { describeError } from '../../core/logging/errors'
import type { TaggedLogger, TaggedLoggerFactory } from '../../core/logging/tagged-logger'
import type { MemberSettingService } from '../../members/member-settings'
import { DeviceSettingKey } from '../../members/setting-keys'
import { type MediaPlatform, stopTracks } from './media-platform'
import { NoiseGate } from './noise-gate'

export enum MediaDeviceStatus {
  Off,
  TurningOn,
  On,
  TurningOff,
  /** The device couldn't be opened. Pressing its button tries again. */
  Error,
}

/** Services, browser functions and clock that devices use. */
export interface MediaSurroundings {
  settings: Pick<MemberSettingService, 'value' | 'addOrUpdate'>
  loggers: Pick<TaggedLoggerFactory, 'makeTaggedLogger'>
  platform: MediaPlatform
  clock: Clock
  /** False if `AudioVideoStreamManager` has no watchers. Devices then stay off, as nothing would turn them off later. */
  isWatched: () => boolean
}

type DeviceIdKey = DeviceSettingKey.AudioOutputId | DeviceSettingKey.AudioInputId | DeviceSettingKey.VideoInputId

/** Devices of one kind, one of which the member has chosen. */
abstract class MediaDevice {
  availableDevices: readonly MediaDeviceInfo[] = []

  constructor(
    protected readonly around: MediaSurroundings,
    readonly kind: MediaDeviceKind,
    private readonly deviceIdKey: DeviceIdKey,
  ) {
    makeObservable(this, { availableDevices: observableRef, activeId: computed })
  }

  /** Id of the chosen device. Undefined if it isn't connected: the browser then uses the system's default. */
  get activeId(): string | undefined {
    const chosen = this.around.settings.value(this.deviceIdKey)
    const isOpen = chosen === 'default' || chosen === 'communications'
    return this.availableDevices.find(({ deviceId }) => isOpen || deviceId === chosen)?.deviceId
  }

  async setActiveMediaDeviceAsync(deviceId: string, isStored = true): Promise<void> {
    if (isStored && deviceId !== 'default') await this.around.settings.addOrUpdate(this.deviceIdKey, deviceId)
  }

  availableDevicesUpdated(all: readonly MediaDeviceInfo[]) {
    runInAction(() => (this.availableDevices = all.filter(({ kind }) => kind === this.kind)))
  }
}

/** Milliseconds after the last change until the volume is stored. */
const volumeRest = 500

/** The speakers for the voices of other riders. */
export class AudioOutputDevice extends MediaDevice {
  /** Changed volume that isn't stored yet. */
  private newVolume: number | null = null
  #stopStoring = () => {}

  constructor(around: MediaSurroundings) {
    super(around, 'audiooutput', DeviceSettingKey.AudioOutputId)
    makeObservable<this, 'newVolume'>(this, { newVolume: observable, volume: computed })
  }

  /** Volume from 0 to 1. */
  get volume(): number {
    return this.newVolume ?? this.around.settings.value(DeviceSettingKey.AudioOutputVolume)
  }

  setVolume(volume: number) {
    const { clock, loggers, settings } = this.around
    const show = (value: number | null) => runInAction(() => (this.newVolume = value))
    show(volume)
    this.#stopStoring()
    this.#stopStoring = clock.after(volumeRest, async () => {
      await settings
        .addOrUpdate(DeviceSettingKey.AudioOutputVolume, volume)
        .catch((error) => loggers.makeTaggedLogger('AudioOutputDevice').log('The volume could not be stored:', error))
      if (this.newVolume === volume) show(null)
    })
  }
}

/** A microphone or a camera, which can be turned on and off. */
abstract class CaptureDevice extends MediaDevice {
  status = MediaDeviceStatus.Off
  track: MediaStreamTrack | null = null
  protected readonly log: TaggedLogger
  #request = 0

  constructor(around: MediaSurroundings, kind: MediaDeviceKind, deviceIdKey: DeviceIdKey, tag: string) {
    super(around, kind, deviceIdKey)
    this.log = around.loggers.makeTaggedLogger(tag)
    makeObservable(this, { status: observable, track: observableRef, isOn: computed, isOff: computed, canToggle: computed })
  }

  get isOn() {
    return this.status === MediaDeviceStatus.On
  }

  get isOff() {
    return this.status === MediaDeviceStatus.Off
  }

  get canToggle() {
    const isBusy = this.status === MediaDeviceStatus.TurningOn || this.status === MediaDeviceStatus.TurningOff
    return !isBusy && this.availableDevices.length > 0
  }

  /** Turns the device on or off. For buttons and keys. */
  readonly toggle = async (): Promise<void> => {
    if (!this.canToggle) return
    this.log.logWithoutIndexing('internalToggle')
    if (this.isOn) this.turnOff()
    else await this.turnOn()
  }

  async turnOn(): Promise<void> {
    if (this.isOn || this.status === MediaDeviceStatus.TurningOn || !this.around.isWatched()) return
    runInAction(() => (this.status = MediaDeviceStatus.TurningOn))
    await this.#takeTrack()
  }

  abstract turnOff(): void

  /** Chooses a device. If the old one is on, the new one replaces it at once, unless `isRetaken` is false. */
  override async setActiveMediaDeviceAsync(deviceId: string, isStored = true, isRetaken = true) {
    await super.setActiveMediaDeviceAsync(deviceId, isStored)
    if (this.isOn && isRetaken) await this.#takeTrack()
  }

  /** Turns the device off at once and releases everything that was captured. */
  end() {
    this.forgetRequests()
    this.track?.stop()
    this.use(null, MediaDeviceStatus.Off)
  }

  protected abstract constraints(): MediaStreamConstraints

  /** The chosen device as a constraint. It has to be `exact`, since Chromium may ignore a preferred device. */
  protected get wantedDevice(): ConstrainDOMStringParameters | undefined {
    return this.activeId === undefined ? undefined : { exact: this.activeId }
  }

  /** Opens the device and returns a new track. Null if a later request has replaced this one. */
  protected abstract getTrack(): Promise<MediaStreamTrack | null>

  /** Stops a track that isn't used any more. */
  protected abstract release(track: MediaStreamTrack): void

  protected use(track: MediaStreamTrack | null, status: MediaDeviceStatus) {
    runInAction(() => {
      this.track = track
      this.status = status
    })
  }

  /** Cancels pending requests, so that a device that was turned off while starting doesn't turn on late. */
  protected forgetRequests() {
    this.#request++
  }

  protected async capture(): Promise<MediaStream | null> {
    const request = ++this.#request
    try {
      const stream = await this.around.platform.devices!.getUserMedia(this.constraints())
      if (request === this.#request) return stream
      stopTracks(stream)
    } catch (error) {
      if (request === this.#request) throw error
    }
    return null
  }

  protected logFailure(error: unknown) {
    this.log.log(`Error getting ${this.kind === 'videoinput' ? 'video' : 'audio'} track: ${describeError(error)}`)
  }

  async #takeTrack() {
    let track: MediaStreamTrack | null = null
    try {
      track = await this.getTrack()
      if (!track) return
    } catch (error) {
      this.logFailure(error)
    }
    // Read the old track only now, as another request may have replaced it during the wait.
    const before = this.track
    this.use(track, track ? MediaDeviceStatus.On : MediaDeviceStatus.Error)
    if (before) this.release(before)
  }
}

/** Milliseconds until an old camera track is stopped, so that its picture stays until the next one is there. */
const cameraRest = 250

export class VideoInputDevice extends CaptureDevice {
  constructor(around: MediaSurroundings) {
    super(around, 'videoinput', DeviceSettingKey.VideoInputId, 'VideoInputDevice')
  }

  turnOff() {
    if (this.isOff || this.status === MediaDeviceStatus.TurningOff) return
    const { track } = this
    this.forgetRequests()
    this.use(null, track ? MediaDeviceStatus.TurningOff : MediaDeviceStatus.Off)
    if (track) this.release(track)
  }

  protected constraints() {
    return { video: { width: { exact: 320 }, height: { exact: 240 }, frameRate: 24, deviceId: this.wantedDevice } }
  }

  protected async getTrack() {
    return (await this.capture())?.getVideoTracks()[0] ?? null
  }

  protected release(track: MediaStreamTrack) {
    track.enabled = false
    this.around.clock.after(cameraRest, () => {
      track.stop()
      if (this.status === MediaDeviceStatus.TurningOff) this.use(null, MediaDeviceStatus.Off)
    })
  }
}

/** The microphone. While it's off, its track is kept but disabled. */
export class AudioInputDevice extends CaptureDevice {
  /** Sound of the microphone, even while it's off or the noise gate is closed. The settings page measures and records it. */
  offlineStream: MediaStream | null = null
  readonly noiseGate: NoiseGate

  constructor(around: MediaSurroundings) {
    super(around, 'audioinput', DeviceSettingKey.AudioInputId, 'AudioInputDevice')
    makeObservable(this, { offlineStream: observableRef })
    this.noiseGate = new NoiseGate(around.settings, around.platform.readSpectrum, around.clock)
    autorun(() => {
      if (this.track) this.track.enabled = this.isOn && !this.noiseGate.isGating
    })
    reaction(
      () => this.availableDevices.length,
      (count) => count === 0 && this.noiseGate.setStream(null),
    )
  }

  turnOff() {
    if (this.isOff) return
    this.forgetRequests()
    runInAction(() => (this.status = MediaDeviceStatus.Off))
  }

  /** Opens the chosen microphone for the noise gate and the settings page, without turning it on. */
  async listen(): Promise<void> {
    if (this.isOn || this.status === MediaDeviceStatus.TurningOn) return
    try {
      const track = await this.getTrack()
      if (!track) return
      track.stop()
      // Also stop the track of the previous microphone, which would stay in use.
      this.track?.stop()
      this.use(null, this.status)
    } catch (error) {
      this.logFailure(error)
    }
  }

  override end() {
    super.end()
    this.noiseGate.setStream(null)
    this.#hear(null)
  }

  protected constraints() {
    return { audio: { autoGainControl: true, echoCancellation: true, noiseSuppression: true, deviceId: this.wantedDevice } }
  }

  protected async getTrack() {
    const stream = await this.capture()
    if (!stream) return null
    this.noiseGate.setStream(stream.clone())
    this.#hear(stream.clone())
    return stream.getAudioTracks()[0] ?? null
  }

  protected release(track: MediaStreamTrack) {
    track.stop()
  }

  #hear(stream: MediaStream | null) {
    stopTracks(this.offlineStream)
    runInAction(() => (this.offlineStream = stream))
  }
}
