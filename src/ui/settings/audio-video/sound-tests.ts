import { autorun, makeObservable, observable, observableRef, reaction, runInAction } from 'mobx'
import { type Clock, systemClock } from '../../../core/clock'
import { DisposerBag } from '../../../core/disposer-bag'
import type { TaggedLogger } from '../../../core/logging/tagged-logger'
import type { MicLevelStore } from '../../../groupride/media/mic-level'
import type { AudioVideoStreamManager } from '../../../groupride/media/stream-manager'
import testSound from '../../kit/sounds/text.wav'

/** Milliseconds for which the member's voice is recorded before it's played back. */
const recordingTime = 3000

/** Tests speakers and microphone: plays a sound, records and plays the member's voice, and measures the microphone's level. */
export class SoundTests {
  /** True while a test runs. All test buttons are disabled then. */
  disabledButtons = false
  playingTestAudio = false
  recordingTestAudio = false
  playingRecordedTestAudio = false
  private analyser: MicLevelStore | null = null
  readonly #player = new Audio()
  readonly #whileShown = new DisposerBag()

  constructor(
    private readonly media: AudioVideoStreamManager,
    private readonly log: Pick<TaggedLogger, 'log'>,
    private readonly clock: Clock = systemClock,
  ) {
    makeObservable<this, 'analyser'>(this, {
      disabledButtons: observable,
      playingTestAudio: observable,
      recordingTestAudio: observable,
      playingRecordedTestAudio: observable,
      analyser: observableRef,
    })
  }

  /** Microphone level from 0 to 255. */
  get micLevelBucket(): number {
    return this.analyser?.micLevelBucket ?? 0
  }

  init() {
    const { speakers, microphone } = this.media
    const now = { fireImmediately: true }
    this.#player.onended = () => this.#show({ playingRecordedTestAudio: false })
    this.#whileShown.add(
      this.media.watchForMediaDeviceChanges('AudioVideoStreamSettings'),
      autorun(() => {
        // An empty id selects the system's default speakers.
        this.#player.setSinkId(speakers.activeId ?? '').catch((error) => this.log.log('The speakers could not be changed:', error))
      }),
      autorun(() => {
        this.#player.muted = speakers.volume === 0
        this.#player.volume = speakers.volume
      }),
      reaction(
        () => microphone.activeId,
        () => microphone.availableDevices.length && void microphone.listen(),
        now,
      ),
      reaction(
        () => microphone.offlineStream,
        (stream) => this.#measure(stream),
        now,
      ),
    )
  }

  dispose() {
    this.#whileShown.dispose()
    this.#measure(null)
    this.#player.onended = null
    this.#player.pause()
    this.#player.removeAttribute('src')
  }

  async playAudioTest() {
    if (this.playingTestAudio) return
    this.#show({ disabledButtons: true, playingTestAudio: true })
    try {
      await this.#play(testSound, true)
    } catch (error) {
      // Stopping the test causes an error, too, which isn't logged.
      if (this.playingTestAudio) this.log.log('Error trying to play test audio', error)
      this.#show({ playingTestAudio: false, disabledButtons: false })
    }
  }

  stopAudioTest() {
    this.#player.pause()
    this.#show({ playingTestAudio: false, disabledButtons: false })
  }

  async recordAudioTest() {
    const { offlineStream } = this.media.microphone
    if (this.recordingTestAudio || this.playingRecordedTestAudio || !offlineStream) return
    this.#show({ disabledButtons: true, recordingTestAudio: true })
    let address = ''
    try {
      address = URL.createObjectURL(await this.#record(offlineStream))
    } catch (error) {
      this.log.log('Error trying to record audio', error)
    }
    try {
      if (address && !this.#whileShown.isDisposed) {
        await this.#play(address, false)
        this.#show({ recordingTestAudio: false, playingRecordedTestAudio: true })
        await this.#wait()
      }
    } catch (error) {
      this.log.log('Error trying to play recorded audio', error)
    }
    URL.revokeObjectURL(address)
    this.#show({ recordingTestAudio: false, playingRecordedTestAudio: false, disabledButtons: false })
  }

  async #record(stream: MediaStream): Promise<Blob> {
    const recorder = new MediaRecorder(stream, { mimeType: 'audio/webm' })
    const chunks: Blob[] = []
    recorder.ondataavailable = ({ data }) => data.size && chunks.push(data)
    const stopped = new Promise((resolve) => (recorder.onstop = resolve))
    recorder.start()
    await this.#wait()
    // The recorder has already stopped by itself if the microphone was disconnected.
    if (recorder.state !== 'inactive') recorder.stop()
    await stopped
    return new Blob(chunks, { type: 'audio/webm' })
  }

  #play(address: string, isLooping: boolean) {
    this.#player.src = address
    this.#player.loop = isLooping
    return this.#player.play()
  }

  #wait() {
    return new Promise<void>((resolve) => this.clock.after(recordingTime, resolve))
  }

  #measure(stream: MediaStream | null) {
    this.analyser?.dispose()
    runInAction(() => (this.analyser = stream && this.media.measure(stream)))
  }

  #show(state: Partial<Pick<SoundTests, 'disabledButtons' | 'playingTestAudio' | 'recordingTestAudio' | 'playingRecordedTestAudio'>>) {
    runInAction(() => Object.assign(this, state))
  }
}
