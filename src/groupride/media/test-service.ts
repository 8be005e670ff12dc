import type { MediaNews, MediaRequest, RemoteClient } from './protocol'

/** For tests in a page: a service for sound and video that needs no network and can be stopped. A rider's token is their name. */
export function testService() {
  const clients = new Map<string, { tell(news: MediaNews): void; remote: RemoteClient }>()
  const sockets = new Set<{ close(): void }>()
  const open = () => {
    let id = ''
    const socket = {
      onopen: null,
      onmessage: null,
      onerror: null,
      onclose: null as (() => void) | null,
      send(text: string) {
        const message: MediaRequest = JSON.parse(text)
        if (message.ask === 'register') {
          id = message.token
          const remote = { clientId: id, userId: id, deviceId: '', tag: message.tag }
          const tell = (news: MediaNews) => (socket as any).onmessage?.({ data: JSON.stringify(news) })
          tell({ tell: 'registered', others: [...clients.values()].map((other) => other.remote), iceServers: [] })
          for (const other of clients.values()) other.tell({ tell: 'came', client: remote })
          clients.set(id, { tell, remote })
        }
        if (message.ask === 'pass') clients.get(message.to)!.tell({ tell: 'passed', from: id, description: message.description })
        if (message.ask === 'leave') {
          clients.delete(id)
          for (const other of clients.values()) other.tell({ tell: 'left', clientId: id })
        }
      },
      close: () => socket.onclose?.(),
    }
    sockets.add(socket)
    setTimeout(() => (socket as any).onopen?.())
    return socket
  }
  const stop = () => {
    for (const socket of sockets) socket.close()
  }
  return { open, stop }
}
