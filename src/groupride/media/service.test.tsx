import { expect, onTestFinished, test, vi } from 'vitest'
import { MediaServiceClient } from './service'
import type { MediaNews, MediaRequest, RemoteClient } from './wire'

/** Introduces two clients to each other, as the service does, and can be switched off. */
function testService() {
  const clients = new Map<string, (news: MediaNews) => void>()
  const sockets = new Set<{ close(): void }>()
  const open = () => {
    let id = ''
    const socket = {
      ...{ onopen: null, onmessage: null, onerror: null, onclose: null as (() => void) | null },
      send(text: string) {
        const message: MediaRequest = JSON.parse(text)
        if (message.ask === 'register') {
          id = message.token
          const others = [...clients.keys()].map(remote)
          for (const tell of clients.values()) tell({ tell: 'came', client: remote(id) })
          clients.set(id, (news) => (socket as any).onmessage?.({ data: JSON.stringify(news) }))
          clients.get(id)!({ tell: 'registered', others, iceServers: [] })
        }
        if (message.ask === 'pass') clients.get(message.to)!({ tell: 'passed', from: id, description: message.description })
        if (message.ask === 'leave') {
          clients.delete(id)
          for (const tell of clients.values()) tell({ tell: 'left', clientId: id })
        }
      },
      close: () => socket.onclose?.(),
    }
    sockets.add(socket)
    setTimeout(() => (socket as any).onopen?.())
    return socket
  }
  const remote = (clientId: string): RemoteClient => ({ clientId, userId: '', deviceId: '', tag: '' })
  const stop = () => {
    for (const socket of sockets) socket.close()
  }
  return { open, stop }
}

/** A camera that sees one colour. */
function cameraOf(color: string): MediaStreamTrack {
  const canvas = Object.assign(document.createElement('canvas'), { width: 320, height: 240 })
  const context = canvas.getContext('2d')!
  const paint = () => {
    context.fillStyle = color
    context.fillRect(0, 0, 320, 240)
  }
  const painting = setInterval(paint, 40)
  onTestFinished(() => clearInterval(painting))
  return canvas.captureStream(24).getVideoTracks()[0]!
}

async function colorIn(video: HTMLVideoElement) {
  const canvas = new OffscreenCanvas(1, 1).getContext('2d')!
  canvas.drawImage(video, 0, 0, 1, 1)
  const [red = 0, green = 0, blue = 0] = canvas.getImageData(0, 0, 1, 1).data
  return red > 150 && green < 100 ? 'red' : blue > 150 && green < 100 ? 'blue' : `${red} ${green} ${blue}`
}

test('a rider sees another, also with another camera and while the service is away, until that one leaves', async () => {
  const service = testService()
  const access = { address: () => '', open: service.open }
  const silent = { onRegistered() {}, onRemoteClient() {}, onUnregistered() {} }
  const rider = new MediaServiceClient('', silent, access)
  rider.send('video', cameraOf('red'))
  rider.register(rider.id)
  const others = vi.fn()
  const viewer = new MediaServiceClient('', { ...silent, onRegistered: others }, access)
  viewer.register(viewer.id)
  await vi.waitFor(() => expect(others).toHaveBeenCalled())

  const connection = viewer.openDownstream(rider.id)
  const video = Object.assign(document.createElement('video'), { srcObject: connection.video, muted: true })
  void video.play()
  await expect.poll(() => connection.state).toBe('connected')
  await expect.poll(() => colorIn(video)).toBe('red')
  service.stop()
  rider.send('video', cameraOf('blue'))
  await expect.poll(() => colorIn(video)).toBe('blue')
  rider.register(rider.id)
  viewer.register(viewer.id)
  await vi.waitFor(() => expect(others).toHaveBeenCalledTimes(2))
  expect(connection.state).toBe('connected')
  rider.unregister()
  await expect.poll(() => connection.state).toBe('closed')
})
