import { observable, runInAction } from 'mobx'
import { expect, test } from 'vitest'
import { TestClock } from '../../core/clock'
import { SimpleEmitter } from '../../core/simple-emitter'
import { GroupRiders, riderKey } from '../riders'
import { LiveSwitchClient, LiveSwitchClientState } from './live-switch-client'
import type { RemoteClient } from './protocol'
import type { DownstreamConnection, MediaServiceListener } from './service'
import { settled } from './test-media'

const remote = (userId: string, clientId: string, tag = '{"memberId":8,"ftp":250}'): RemoteClient => ({
  userId,
  clientId,
  tag,
  deviceId: 'laptop',
})

async function started({ failures = 0 } = {}) {
  const clock = new TestClock()
  const riders = new GroupRiders({ workoutId: 7 }, { clock, listen: () => ({ micLevelBucket: 0, dispose() {} }) })
  const online = observable({ isOnline: true })
  const asked: string[] = []
  const calls: (DownstreamConnection & { change(state: RTCPeerConnectionState): void })[] = []
  const played: string[] = []
  const said: unknown[] = []
  let listener!: MediaServiceListener
  const room = {
    riderConnectedToLiveSwitch(username: string, instanceId: string, tag: object, isDebug: boolean) {
      const rider = riders.get(riderKey(username, instanceId)) ?? riders.add({ ...tag, username, instanceId, isDebug })
      rider.setConnectedToLiveSwitch(true)
      return rider
    },
    riderDisconnectedFromLiveSwitch(username: string, instanceId: string) {
      riders.remove(riderKey(username, instanceId))
      return undefined
    },
  }
  const client = new LiveSwitchClient(room, {
    clock,
    online,
    instanceId: { id: 'mine' },
    systemInfo: { gitCommitHash: 'abc', appVersion: '1.0' },
    log: { log: (text: string) => said.push(text), logWithoutIndexing() {} },
    members: { current: { id: 9, ftp: 200 } } as never,
    devices: { audioTrack: null, videoTrack: null, speakers: {} as never },
    http: {
      async get(path: string) {
        asked.push(`${clock.now()}`)
        said.push(path)
        if (asked.length <= failures) throw new Error('No answer')
        return { data: 'token' } as never
      },
    },
    connect(tag, heard) {
      listener = heard
      said.push(JSON.parse(tag))
      return {
        id: 'a b',
        register: (token) => said.push(token),
        unregister: () => said.push('unregister'),
        send() {},
        openDownstream(clientId) {
          const states = new SimpleEmitter<RTCPeerConnectionState>()
          const call = {
            clientId,
            states,
            state: 'new',
            audio: `voice of ${clientId}`,
            video: `picture of ${clientId}`,
            change: (state: RTCPeerConnectionState) => states.emit(state),
            close: () => states.emit('closed'),
          }
          calls.push(call as never)
          return call as never
        },
      }
    },
    play(stream, _speakers, isMuted) {
      const name = `${stream}${isMuted ? ', muted' : ''}`
      played.push(name)
      return () => void played.splice(played.indexOf(name), 1)
    },
  })
  await client.start({ id: 'channel' })
  return { client, clock, online, asked, calls, played, said, riders, listener: () => listener }
}

test("registers with a fresh token and sends the rider's data", async () => {
  const { client, said, listener } = await started()
  expect(said).toEqual([
    { memberId: 9, ftp: 200, gitCommitHash: 'abc', appVersion: '1.0' },
    '/api/liveSwitch/getToken?deviceId=mine&clientId=a%20b&channelId=channel',
    'token',
  ])
  expect(client.clientState).toBe(LiveSwitchClientState.Connecting)
  listener().onRegistered([])
  expect(client.clientState).toBe(LiveSwitchClientState.Connected)
})

test('retries after growing pauses, at once when the network is back, and not after the ride', async () => {
  const { client, clock, online, asked, listener, said } = await started({ failures: 12 })
  const pass = async (time: number) => {
    clock.pass(time)
    await settled()
  }
  for (let pause = 200; pause <= 102_400; pause *= 2) await pass(pause)
  await pass(102_400)
  expect(asked.map((time, index) => Number(time) - Number(asked[index - 1] ?? 0))).toEqual([
    0, 200, 400, 800, 1600, 3200, 6400, 12_800, 25_600, 51_200, 102_400, 102_400,
  ])
  runInAction(() => (online.isOnline = false))
  await pass(600_000)
  expect(asked).toHaveLength(12)
  runInAction(() => (online.isOnline = true))
  await settled()
  expect(said.at(-1)).toBe('token')
  listener().onRegistered([])
  listener().onUnregistered()
  await pass(200)
  expect(asked).toHaveLength(14)
  client.stop()
  listener().onUnregistered()
  await pass(600_000)
  expect({ askedCount: asked.length, said: said.at(-1) }).toEqual({ askedCount: 14, said: 'unregister' })
})

test('each rider appears once, however often the service reports them, and is reconnected after a failure', async () => {
  const { calls, played, riders, listener, said } = await started()
  listener().onRegistered([remote('ann', '1')])
  listener().onRemoteClient(remote('ben', '2'))
  listener().onRemoteClient(remote('eve', '3', 'no tag'))
  for (const call of calls) call.change('connected')
  // The media service was unavailable, and now reports all riders again.
  listener().onRegistered([remote('ann', '1'), remote('ben', '2')])
  expect(riders.all.map(({ username, ftp, videoStream }) => [username, ftp, videoStream])).toEqual([
    ['ann', 250, 'picture of 1'],
    ['ben', 250, 'picture of 2'],
  ])
  expect(said.at(-1)).toBe('Error parsing client tag info: no tag')

  calls[0]!.change('failed')
  // The rider Ben has restarted the application, so his new connection has another id.
  listener().onRemoteClient(remote('ben', '4'))
  expect(calls.map(({ clientId }) => clientId)).toEqual(['1', '2', '1', '4'])
  expect(played).toEqual(['voice of 1', 'voice of 4'])
  calls[2]!.close()
  expect(riders.all.map(({ username }) => username)).toEqual(['ben'])
})

test('an administrator can open a second, silent picture of a rider, with the state of the first', async () => {
  const { calls, played, riders, listener } = await started()
  listener().onRegistered([remote('ann', '1')])
  const [ann] = riders.all
  runInAction(() => (ann!.isCameraOn = true))
  await ann!.copyDownstreamConnection!()
  const second = riders.all[1]!
  expect({ isDebug: second.isDebug, parentRider: second.parentRider, isCameraOn: second.isCameraOn }).toEqual({
    isDebug: true,
    parentRider: ann,
    isCameraOn: true,
  })
  expect(played).toEqual(['voice of 1', 'voice of 1, muted'])
  second.closeDuplicateConnection()
  expect({ all: riders.all, played, callsCount: calls.length }).toEqual({ all: [ann], played: ['voice of 1'], callsCount: 2 })
})
