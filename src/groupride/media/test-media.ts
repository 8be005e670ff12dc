import { observable, runInAction } from 'mobx'
import { TestClock } from '../../core/clock'
import { memberSettingDefaults } from '../../members/setting-keys'
import type { MediaPlatform } from './media-platform'

// For tests: simulated cameras, microphones and speakers that can be plugged in and out, with a list of those in use.

class TestTrack {
  enabled = true
  readyState = 'live'

  constructor(
    readonly kind: 'audio' | 'video',
    readonly label: string,
    private readonly live: Set<TestTrack>,
  ) {
    live.add(this)
  }

  stop() {
    this.readyState = 'ended'
    this.live.delete(this)
  }

  clone() {
    return new TestTrack(this.kind, this.label, this.live)
  }
}

class TestStream {
  constructor(private tracks: TestTrack[]) {}
  getTracks = () => [...this.tracks]
  getAudioTracks = () => this.tracks.filter(({ kind }) => kind === 'audio')
  getVideoTracks = () => this.tracks.filter(({ kind }) => kind === 'video')
  addTrack = (track: TestTrack) => void (this.tracks.includes(track) || this.tracks.push(track))
  removeTrack = (track: TestTrack) => void (this.tracks = this.tracks.filter((other) => other !== track))
  clone = () => new TestStream(this.tracks.map((track) => track.clone()))
}

export const testDevice = (kind: MediaDeviceKind, label: string, deviceId = label) =>
  ({ kind, label, deviceId, groupId: label.replace('Default - ', '') }) as MediaDeviceInfo

export function testMedia(...plugged: MediaDeviceInfo[]) {
  const live = new Set<TestTrack>()
  const listeners = new Set<() => void>()
  const readers = new Set<(bins: Uint8Array<ArrayBuffer>, binWidth: number) => void>()
  const clock = new TestClock()
  const values = observable.map<string, any>(memberSettingDefaults)
  const stored: unknown[] = []
  const log: string[] = []
  /** Simulated faults of cameras and microphones: with `refuses` they can't be opened, with `delay` they open later. */
  const fault = { refuses: false, delay: Promise.resolve() as Promise<unknown> }
  const devices = {
    enumerateDevices: async () => plugged,
    async getUserMedia({ audio, video }: MediaStreamConstraints) {
      const { deviceId } = (audio || video) as { deviceId?: { exact: string } }
      const kind = audio ? 'audio' : 'video'
      const found = plugged.find((device) => device.kind === `${kind}input` && (!deviceId || device.deviceId === deviceId.exact))
      await fault.delay
      if (!found || fault.refuses) throw new Error('In use')
      return new TestStream([new TestTrack(kind, found.label, live)])
    },
    addEventListener: (_: string, listener: () => void) => listeners.add(listener),
    removeEventListener: (_: string, listener: () => void) => listeners.delete(listener),
  }
  const platform = {
    devices: devices as unknown as MediaPlatform['devices'],
    newStream: (tracks: unknown) => new TestStream([...(tracks as TestTrack[])]) as unknown as MediaStream,
    readSpectrum(_stream, _options, tell) {
      readers.add(tell)
      return () => void readers.delete(tell)
    },
  } satisfies MediaPlatform
  return {
    clock,
    log,
    stored,
    fault,
    platform,
    listeners,
    readers,
    settings: {
      value: (key: string) => values.get(key),
      async addOrUpdate(key: string, value: unknown) {
        stored.push({ [key]: value })
        runInAction(() => values.set(key, value))
      },
    },
    loggers: { makeTaggedLogger: () => ({ log: (text: string) => log.push(text), logWithoutIndexing() {} }) as never },
    /** Names of the cameras and microphones in use: "Webcam", or "Webcam (off)" if it's open but disabled. */
    inUse: () => [...live].map(({ label, enabled }) => label + (enabled ? '' : ' (off)')),
    async plug(...now: MediaDeviceInfo[]) {
      plugged = now
      for (const tell of listeners) tell()
      await settled()
      clock.pass(250)
      await settled()
    },
  }
}

/** For tests: waits until all pending promises have settled. */
export const settled = () => new Promise((resolve) => setTimeout(resolve))
