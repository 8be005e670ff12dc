import type { WebSocket } from 'ws'
import type { Clock } from '../../src/core/clock'
import { pingPause, silenceLimit } from '../../src/groupride/room-service/protocol'

/**
 * Asks the other side of a connection regularly whether it's there, and breaks off when it's silent for too long. Returns a function to
 * call for each message that arrives.
 */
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
