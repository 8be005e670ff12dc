import { expect, test, vi } from 'vitest'
import { WebSocket } from 'ws'
import type { MediaNews, MediaRequest } from '../../src/groupride/media/protocol'
import { clientOf, serviceForTests } from './test-client'

const { running, ask: host } = serviceForTests()

/** Connects a rider's computer to the service that introduces the riders of a group to each other, for sound and pictures. */
async function register(ask: typeof host, channelId: string, clientId: string, deviceId = clientId) {
  const { body: token } = await ask(`GET api/liveSwitch/getToken?deviceId=${deviceId}&clientId=${clientId}&channelId=${channelId}`)
  return connect(token)
}

function connect(token: string) {
  const socket = new WebSocket(`${running().url.replace('http', 'ws')}/media`)
  const heard: MediaNews[] = []
  const say = (message: MediaRequest) => socket.send(JSON.stringify(message))
  socket.on('open', () => say({ ask: 'register', token, tag: 'my tag' }))
  socket.on('message', (data) => {
    const news: MediaNews = JSON.parse(String(data))
    if (news.tell !== 'ping') heard.push(news)
  })
  return { token, socket, heard, say }
}

test('riders of a room are introduced to each other, with tokens that can be used once', async () => {
  running().member('guest', {}, 'secret')
  const guest = clientOf(running(), 'guest', 'secret')
  const { id: code } = (await host('PUT v1/groupworkouts', { workoutId: 2101 })).body
  const { id: channel } = (await host(`POST v1/groupworkouts/join/${code}`)).body
  expect((await guest(`GET api/liveSwitch/getToken?deviceId=b&clientId=b&channelId=${channel}`)).status).toBe(403)
  await guest(`POST v1/groupworkouts/join/${code}`)

  const demo = await register(host, channel, 'a')
  await expect.poll(() => demo.heard).toEqual([{ tell: 'registered', others: [], iceServers: [] }])
  const other = await register(guest, channel, 'b')
  const a = { clientId: 'a', deviceId: 'a', userId: 'demo', tag: 'my tag' }
  const b = { clientId: 'b', deviceId: 'b', userId: 'guest', tag: 'my tag' }
  await expect.poll(() => other.heard).toEqual([{ tell: 'registered', others: [a], iceServers: [] }])
  await expect.poll(() => demo.heard.at(-1)).toEqual({ tell: 'came', client: b })

  const description = { connection: '1', type: 'offer', sdp: 'how to reach me' } as const
  demo.say({ ask: 'pass', to: 'b', description })
  await expect.poll(() => other.heard.at(-1)).toEqual({ tell: 'passed', from: 'a', description })
  // A rider whose connection is cut may still be seen by the others for a while. After a restart of the rider's application, its previous
  // connection is gone.
  other.socket.close()
  await vi.waitFor(() => {
    demo.say({ ask: 'pass', to: 'b', description })
    expect(demo.heard.at(-1)).toEqual({ tell: 'absent', connection: '1' })
  })
  expect(demo.heard).not.toContainEqual({ tell: 'left', clientId: 'b' })
  await register(guest, channel, 'c', 'laptop')
  const again = await register(guest, channel, 'd', 'laptop')
  await expect.poll(() => demo.heard.slice(-2)).toMatchObject([{ tell: 'left', clientId: 'c' }, { tell: 'came' }])
  again.say({ ask: 'leave' })
  await expect.poll(() => demo.heard.at(-1)).toEqual({ tell: 'left', clientId: 'd' })

  const thief = connect(demo.token)
  await expect.poll(() => thief.socket.readyState).toBe(WebSocket.CLOSED)
  expect(thief.heard).toEqual([])
  demo.socket.close()
})
