import { observable, runInAction } from 'mobx'
import { expect, test } from 'vitest'
import { WebSocket } from 'ws'
import { demoMember } from '../../standins/web-service/seeds/members'
import { serviceForTests } from '../../standins/web-service/test-client'
import { SettingsEndpoint } from '../api/endpoints/settings'
import { clientFor } from '../api/test-client'
import { systemClock } from '../core/clock'
import { testViewModel } from '../player/view-model/test-view-model'
import { RoomServiceAccess } from './room-service/client'
import { SoloModeBehaviorFactory } from './solo-mode-behavior'

const events: string[] = []
const { running, ask } = serviceForTests({ roomEvents: (line) => events.push(line) })
const streaming = { appId: 'rides', appVersion: '1.0', region: 'usw', room: 'solo', timeToLive: 0, interestGroup: 3 }

async function rideAlone({ isOnline = true } = {}) {
  const log: string[] = []
  const write = (line: unknown) => void log.push(`${line}`)
  const member = observable({ id: 5, username: 'anna', ftp: 200 })
  const factory = new SoloModeBehaviorFactory(
    new SettingsEndpoint(clientFor(running().url, demoMember.username, demoMember.password)),
    { isOnline },
    {
      service: new RoomServiceAccess(
        () => `${running().url.replace('http', 'ws')}/rooms`,
        (address) => new WebSocket(address),
        systemClock,
      ),
      members: { current: member },
      online: { isOnline: true },
      uniqueId: { id: 'computer', init: async () => {} },
      systemInfo: { gitCommitHash: 'abc', appVersion: '1.2.3.4' },
      log: { logWithIndexing: write, logWithoutIndexing: write },
    },
  )
  await factory.init()
  return { ...(await testViewModel({ services: { behaviorFactories: [factory] } })), log, member }
}

test('a solo ride can be followed in its room until it ends', async () => {
  await ask('PUT standin/settings', { id: 'soloDataStreaming', value: streaming })
  const { player, pass, log, member } = await rideAlone()
  await expect.poll(() => log.some((line) => line.startsWith('Joined room solo'))).toBe(true)
  runInAction(() => (member.ftp = 210))
  player.play()
  pass(8, { cadence: 91, heartRate: 140 })
  await expect.poll(() => events.join('\n')).toContain('"t":1')
  expect(events.join('\n')).toMatch(/"c":91,"h":140,"iP":200,"s":null,"sP":\d+/)
  player.dispose()
  pass(3)
  await expect.poll(() => events.at(-1)).toBe('solo 1 anna: left')
})

test.each([
  ['the service names no room', null, true],
  ['what it names is no room', { room: 7 }, true],
  ['the pages are out of reach', streaming, false],
])('no data of a ride is sent when %s', async (_why, value, isOnline) => {
  await ask('PUT standin/settings', { id: 'soloDataStreaming', value })
  const { player, pass, log } = await rideAlone({ isOnline })
  player.play()
  pass(8)
  expect({ tickToDisplay: player.tickToDisplay, log }).toEqual({ tickToDisplay: 2, log: [] })
  player.dispose()
})
