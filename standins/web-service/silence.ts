import type { WebSocket } from 'ws'
import type { Clock } from '../../src/core/clock'
import { pingPause, silenceLimit } from '../../src/groupride/room-service/protocol'

/**
 * Pings the other side regularly and breaks off the connection when it's silent for too long. Returns a function to call for each
 * message.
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
