import { afterAll, expect, test, vi } from 'vitest'
import { WebSocket } from 'ws'
import { demoMember } from '../../standins/web-service/seeds/members'
import { startWebService } from '../../standins/web-service/server'
import { SignalREndpoint } from '../api/endpoints/signalr'
import { ApiBaseUrlProvider } from '../api/hosts'
import { HttpClient } from '../api/http/client'
import { HttpExchange } from '../api/http/exchange'
import { http } from '../api/http/transport'
import { TestClock } from '../core/clock'
import type { TaggedLogger } from '../core/logging/tagged-logger'
import { type HubMessage, HubStatus, WebMessageBus } from './hub'

const service = await startWebService()
afterAll(() => service.close())

function connectedTo(url: string, clock = new TestClock()) {
  const base = new ApiBaseUrlProvider(url, () => undefined)
  const client = new HttpClient(new HttpExchange(http), base, { agentString: 'a test' })
  client.setAuthToken(btoa(`${demoMember.username}:${demoMember.password}`))
  const lines: unknown[] = []
  const log = { log: (text: string) => lines.push(text) } as unknown as TaggedLogger
  const hub = new WebMessageBus(new SignalREndpoint(client), base, log, (url) => new WebSocket(url), clock)
  const heard: HubMessage[] = []
  hub.subscribeToAllMessages((message) => heard.push(message))
  return { hub, heard, clock, lines }
}

test('Messages of the service are received, also after the connection was lost', async () => {
  const { hub, heard, clock, lines } = connectedTo(service.url)
  const isConnected = () => expect.poll(() => hub.status).toBe(HubStatus.Connected)
  await isConnected()
  service.send(demoMember.username, { name: 'MemberUpdate', params: { ftp: 250 } })
  service.send(demoMember.username, { name: 'MemberUpdate', environmentName: 'dev01' })
  service.send(demoMember.username, { name: '' })
  await expect.poll(() => lines).toEqual(['A message of the hub has no name'])
  expect(heard).toEqual([expect.objectContaining({ name: 'MemberUpdate', params: { ftp: 250 }, environmentName: 'prod01' })])

  service.set({ offline: true })
  await expect.poll(() => hub.status).toBe(HubStatus.Disconnected)
  clock.pass(1000)
  await expect.poll(() => [hub.status, lines.at(-1)]).toEqual([HubStatus.Disconnected, 'The hub could not be reached'])
  service.set({ offline: false })
  clock.pass(2000)
  await isConnected()

  // The computer has slept. Its connection is dead, but nothing has told the application so.
  clock.pass(30_000)
  expect(hub.status).toBe(HubStatus.Disconnected)
  clock.pass(1000)
  await isConnected()
  service.send(demoMember.username, { name: 'TestParams' })
  await expect.poll(() => heard.length).toBe(2)
})

test.each([
  ['https://localhost:5173/', 'localdev'],
  ['https://api-dev03.glimmerfenn.example/', 'dev03'],
  ['https://api-beta01.glimmerfenn.example/', 'beta01'],
  ['http://127.0.0.1:7075/', 'prod01'],
])('The address %s belongs to the environment %s', (url, name) => {
  const { environmentName } = new WebMessageBus(vi.fn() as never, { get: () => url }, vi.fn() as never, vi.fn())
  expect(environmentName).toBe(name)
})
