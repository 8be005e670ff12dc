/*
 * Checks in a real browser that video flows directly between two clients, with the service needed
 * only to bring them together. One client sends a coloured canvas as its camera, the other plays
 * the received stream, and the colour of the played picture shows which track arrives.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { MediaServiceClient } from './service'
import { testService } from './test-service'

/** Simulates a camera whose picture has a single colour. */
function cameraOf(color: string): MediaStreamTrack {
  const canvas = Object.assign(document.createElement('canvas'), { width: 320, height: 240 })
  const context = canvas.getContext('2d')!
  const paint = () => {
    context.fillStyle = color
    context.fillRect(0, 0, 320, 240)
  }
  // A canvas stream gets a new frame only after the canvas is painted, so one painting wouldn't
  // keep the video going.
  const painting = setInterval(paint, 40)
  onTestFinished(() => clearInterval(painting))
  return canvas.captureStream(24).getVideoTracks()[0]!
}

async function colorIn(video: HTMLVideoElement) {
  const canvas = new OffscreenCanvas(1, 1).getContext('2d')!
  // Shrinks the whole picture to one pixel. The limits leave room for colour changes by video
  // compression: 230, 20, 10 still counts as red.
  canvas.drawImage(video, 0, 0, 1, 1)
  const [red = 0, green = 0, blue = 0] = canvas.getImageData(0, 0, 1, 1).data
  return red > 150 && green < 100 ? 'red' : blue > 150 && green < 100 ? 'blue' : `${red} ${green} ${blue}`
}

test('a rider sees another one until that one leaves, even after a change of camera and without the service', async () => {
  const service = testService()
  const access = { address: () => '', open: service.open, log: { log: console.error } }
  const silent = { onRegistered() {}, onRemoteClient() {}, onUnregistered() {} }
  const rider = new MediaServiceClient('', silent, access)
  rider.send('video', cameraOf('red'))
  rider.register(rider.id)
  const others = vi.fn()
  const viewer = new MediaServiceClient('', { ...silent, onRegistered: others }, access)
  viewer.register(viewer.id)
  // The offer is sent only once, so the viewer has to be registered before it opens the
  // connection.
  await vi.waitFor(() => expect(others).toHaveBeenCalled())

  const connection = viewer.openDownstream(rider.id)
  const video = Object.assign(document.createElement('video'), { srcObject: connection.video, muted: true })
  void video.play()
  await expect.poll(() => connection.state).toBe('connected')
  await expect.poll(() => colorIn(video)).toBe('red')
  service.stop()
  // Replaces the track within the existing connection, which needs no new offer and therefore no
  // service.
  rider.send('video', cameraOf('blue'))
  await expect.poll(() => colorIn(video)).toBe('blue')
  rider.register(rider.id)
  viewer.register(viewer.id)
  await vi.waitFor(() => expect(others).toHaveBeenCalledTimes(2))
  expect(connection.state).toBe('connected')
  rider.unregister()
  await expect.poll(() => connection.state).toBe('closed')
})
