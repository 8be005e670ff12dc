import { expect, test, vi } from 'vitest'
import { WebSlot } from '../../../api/hosts'
import { DesktopLinkProvider } from '../../../api/links'
import type { FileSystem } from '../../../core/files/file-system'
import { apiEndpointOptions, EndpointChoices, webSlotOptions } from './endpoints'

async function open(endpoint?: string) {
  const stored = new Map(endpoint === undefined ? [] : [['endpoint.txt', endpoint]])
  const files = {
    read: vi.fn(async (name: string) => stored.get(name) ?? Promise.reject(new Error('no such file'))),
    write: vi.fn(async (name: string, text: string) => void stored.set(name, text)),
    exists: async (name: string) => stored.has(name),
    delete: async (name: string) => stored.delete(name),
  }
  const told: string[] = []
  const notices = { show: (_: string, { type, text }: { type: string; text: string }) => void told.push(`${type}: ${text}`), hide() {} }
  const choices = new EndpointChoices(files as never, new DesktopLinkProvider(files as unknown as FileSystem, { isWindows: true }), notices)
  await choices.init()
  return { choices, told, files, stored }
}

test('a service on this computer can be chosen by its port, and given up again', async () => {
  const { choices, told, stored } = await open()
  expect([choices.canSaveApi, choices.canSaveWeb]).toEqual([false, false])
  for (const port of ['', '0', '65536', '70x']) {
    choices.chooseApi(WebSlot.Local, port)
    expect(choices.canSaveApi).toBe(false)
  }
  choices.chooseApi(WebSlot.Local, '7175')
  await choices.saveApi()
  // Nobody has said where its pages are.
  expect([stored.get('endpoint.txt'), choices.webAddress, choices.canSaveApi]).toEqual([
    'http://localhost:7175/',
    'http://localhost:5173',
    false,
  ])
  choices.chooseWeb(WebSlot.Local, '7175')
  await choices.saveWeb()
  expect([stored.get('web-endpoint.txt'), choices.canSaveWeb]).toEqual(['http://localhost:7175', false])

  await choices.deleteApi()
  expect([stored.get('endpoint.txt'), choices.api.slot, choices.webAddress]).toEqual([undefined, WebSlot.Prod, 'http://localhost:7175'])
  await choices.deleteWeb()
  expect([stored.get('web-endpoint.txt'), choices.web.slot]).toEqual([undefined, WebSlot.Prod])
  expect(told).toEqual([
    'success: Endpoint successfully saved.',
    'success: Web endpoint successfully saved — it takes effect on the next launch.',
    'success: Endpoint successfully deleted.',
    'success: Web endpoint successfully deleted — it takes effect on the next launch.',
  ])
})

test.each([
  ['https://api-dev03.glimmerfenn.example\n', 'Dev 3', ''],
  ['http://localhost:7175', 'Local Host', '7175'],
  ['https://elsewhere.example/', undefined, ''],
])('the file %j shows the option %s', async (text, label, port) => {
  const { choices } = await open(text)
  expect([apiEndpointOptions.find(({ value }) => value === choices.api.slot)?.label, choices.api.port]).toEqual([label, port])
  expect([choices.canSaveApi, choices.apiAddress]).toEqual([false, text.trim()])
})

test('what can not be stored is told, and shown as it is', async () => {
  const { choices, told, files } = await open()
  files.write.mockRejectedValueOnce(new Error('disk full'))
  vi.spyOn(console, 'error').mockImplementationOnce(() => {})
  choices.chooseApi(101)
  await choices.saveApi()
  expect([choices.apiAddress, told]).toEqual([null, ['error: Endpoint NOT saved — endpoint.txt could not be written: disk full']])
})

test('only instances that the build knows are offered', () => {
  const labels = (options: readonly { label: string }[]) => options.map(({ label }) => label)
  expect(labels(apiEndpointOptions).filter((label) => !/\d/.test(label))).toEqual(['Prod', 'Local Host'])
  expect([apiEndpointOptions.length, labels(webSlotOptions).slice(0, 3), labels(webSlotOptions).at(-1)]).toEqual([
    18,
    ['Local', 'Prod', 'Dev01'],
    'Beta 45',
  ])
})
