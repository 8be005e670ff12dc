import { autorun } from 'mobx'
import { DisposerBag } from '../../core/disposer-bag'
import type { AudioOutputDevice } from './devices'

/** Plays a received stream on the member's speakers until the answered function is called. One that is muted can still be measured. */
export function playVoice(stream: MediaStream, speakers: Pick<AudioOutputDevice, 'activeId' | 'volume'>, isMuted: boolean): () => void {
  const player = new Audio()
  player.muted = isMuted
  player.srcObject = stream
  const untilEnd = new DisposerBag()
  untilEnd.add(
    autorun(() => void (player.volume = speakers.volume)),
    autorun(() => {
      // Speakers that have just gone leave it to the system's.
      if (speakers.activeId) player.setSinkId(speakers.activeId).catch(() => {})
    }),
    () => {
      player.pause()
      player.srcObject = null
    },
  )
  // It waits for the rider's first word, which may never come.
  player.play().catch(() => {})
  return () => untilEnd.dispose()
}
