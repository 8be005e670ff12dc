import type { WebSocket } from 'ws'
import type { Clock } from '../../src/core/clock'
import { pingPause, silenceLimit } from '../../src/groupride/room-service/protocol'

/** Asks again and again whether the other side is still there, and breaks off when it isn't. Answers what to call for each message. */
export function watchSilence(socket: WebSocket, ping: () => void, clock: Clock): () => void {
  let heard = clock.now()
  let stop = () => {}
  const watch = () => {
    if (clock.now() - heard >= silenceLimit) return socket.terminate()
    ping()
    stop = clock.after(pingPause, watch)
  }
  watch()
  socket.on('close', () => stop())
  return () => void (heard = clock.now())
}
