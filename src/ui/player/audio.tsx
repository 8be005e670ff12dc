import { use, useEffect, useRef } from 'react'
import type { TaggedLogger } from '../../core/logging/tagged-logger'
import { PlayerStageType } from '../../player/commands'
import type { WorkoutPlayerViewModel } from '../../player/view-model/workout-player-view-model'
import intervalDown from '../kit/sounds/interval-down.wav'
import intervalUp from '../kit/sounds/interval-up.wav'
import join from '../kit/sounds/join.wav'
import text from '../kit/sounds/text.wav'
import { ScreenServicesContext } from '../kit/window-frame/screen-services'
import { type AudioCue, AudioCueEmitter, type CueEvent } from './audio-cues'

/** Sounds for the cues during a ride. The end of a workout has none, as the screen shows it clearly. */
const sounds: Partial<Record<AudioCue, string>> = { join, text, intervalUp, intervalDown }

interface WorkoutPlayerAudioProps {
  controller: WorkoutPlayerViewModel
  /** The room of a group workout. */
  groupNetworkManager?: { readonly riders: number }
}

/** React component that plays the sounds of a ride, such as before a new interval. It shows nothing. */
export function WorkoutPlayerAudio({ controller, groupNetworkManager }: WorkoutPlayerAudioProps) {
  const { logger } = use(ScreenServicesContext)
  const place = useRef<HTMLDivElement>(null)
  useEffect(() => {
    const player = new CuePlayer(place.current!, logger('WorkoutPlayerAudio'))
    const cues = new AudioCueEmitter(controller, groupNetworkManager)
    cues.cueEvents.subscribe((event) => void player.play(event))
    cues.playerStageEvents.subscribe((stage) => stage !== PlayerStageType.Running && player.pauseIntervalSounds())
    return () => cues.dispose()
  }, [controller, groupNetworkManager, logger])
  return (
    <div ref={place} hidden>
      {Object.entries(sounds).map(([cue, src]) => (
        // biome-ignore lint/a11y/useMediaCaption: these have no words.
        <audio key={cue} data-cue={cue} src={src} preload="auto" />
      ))}
    </div>
  )
}

/** Plays the sounds of a ride. If one fails, that's logged, and the ride goes on. The next time, it's tried again. */
class CuePlayer {
  readonly #loggedLoadErrors = new Set<string>()

  constructor(
    private readonly place: HTMLElement,
    private readonly log: Pick<TaggedLogger, 'logWithoutIndexing'>,
  ) {
    for (const sound of place.querySelectorAll('audio')) {
      sound.onerror = () => this.#loadFailed(sound)
      // The sound may have failed to load before this listener for errors was added.
      if (sound.error) this.#loadFailed(sound)
    }
  }

  async play({ cue, volume }: CueEvent) {
    const sound = this.#soundOf(cue)
    if (!sound) return
    try {
      sound.volume = volume
      if (sound.error) {
        this.#loggedLoadErrors.delete(sourceOf(sound))
        sound.load()
      } else {
        sound.pause()
        sound.currentTime = 0
      }
      await sound.play()
    } catch (error) {
      // An `AbortError` isn't a failure: the ride was paused before the sound had begun.
      if ((error as Error).name !== 'AbortError') this.#logFailure('play', sound, error as Error)
    }
  }

  pauseIntervalSounds() {
    for (const cue of ['intervalUp', 'intervalDown'] as const) this.#soundOf(cue)?.pause()
  }

  #soundOf(cue: AudioCue) {
    return this.place.querySelector<HTMLAudioElement>(`[data-cue="${cue}"]`)
  }

  /** Logs that a sound couldn't be loaded, but only once for each sound until it's loaded again. */
  #loadFailed(sound: HTMLAudioElement) {
    const source = sourceOf(sound)
    if (this.#loggedLoadErrors.has(source)) return
    this.#loggedLoadErrors.add(source)
    this.#logFailure('load', sound)
  }

  #logFailure(action: 'load' | 'play', sound: HTMLAudioElement, error?: Error) {
    const { readyState, networkState, error: mediaError, volume, muted, paused } = sound
    const details = {
      error: error && { name: error.name, message: error.message },
      src: sourceOf(sound),
      readyState,
      networkState,
      volume,
      muted,
      paused,
      mediaError: mediaError && { code: mediaError.code, message: mediaError.message },
      userActivated: navigator.userActivation?.hasBeenActive ?? null,
    }
    this.log.logWithoutIndexing(`Workout sound failed to ${action}.`, details, ...(error ? [error] : []))
  }
}

const sourceOf = (sound: HTMLAudioElement) => sound.currentSrc || sound.src
