/*
 * Runs `EndpointChoices` on a file system made of a map, so that the tests can compare what ends
 * up in the files. The link provider is the real class on top of the same map, which is why the
 * file for the web pages appears there too. The tests choose, save and delete as the form does,
 * and then check the stored text, the selected options and the notices.
 */
import { expect, test, vi } from 'vitest'
import { WebSlot } from '../../../api/hosts'
import { DesktopLinkProvider } from '../../../api/links'
import type { FileSystem } from '../../../core/files/file-system'
import { apiEndpointOptions, EndpointChoices, webSlotOptions } from './endpoints'

/**
 * Omitting the address means that the file doesn't exist. `read` then rejects, which `init` takes
 * as the usual server.
 */
async function open(endpoint?: string) {
  const stored = new Map(endpoint === undefined ? [] : [['endpoint.txt', endpoint]])
  const files = {
    read: vi.fn(async (name: string) => stored.get(name) ?? Promise.reject(new Error('no such file'))),
    write: vi.fn(async (name: string, text: string) => void stored.set(name, text)),
    // `EndpointChoices` deletes only a file that exists, and treats false from `delete` as a
    // failure. `Map.delete` returns true for an existing entry, so it fits.
    exists: async (name: string) => stored.has(name),
    delete: async (name: string) => stored.delete(name),
  }
  const told: string[] = []
  const notices = { show: (_: string, { type, text }: { type: string; text: string }) => void told.push(`${type}: ${text}`), hide() {} }
  const choices = new EndpointChoices(files as never, new DesktopLinkProvider(files as unknown as FileSystem, { isWindows: true }), notices)
  // Has to finish before a test chooses anything, because it overwrites both choices with the
  // stored values.
  await choices.init()
  return { choices, told, files, stored }
}

test('a service on this computer can be chosen by its port, and removed again', async () => {
  const { choices, told, stored } = await open()
  expect({ canSaveApi: choices.canSaveApi, canSaveWeb: choices.canSaveWeb }).toEqual({ canSaveApi: false, canSaveWeb: false })
  // No port, one below and one above the valid range, which ends at 65535, and one with a letter.
  for (const port of ['', '0', '65536', '70x']) {
    choices.chooseApi(WebSlot.Local, port)
    expect(choices.canSaveApi).toBe(false)
  }
  choices.chooseApi(WebSlot.Local, '7175')
  await choices.saveApi()
  // No address was chosen for the web pages, so the default for a local service applies.
  expect({ stored: stored.get('endpoint.txt'), webAddress: choices.webAddress, canSaveApi: choices.canSaveApi }).toEqual({
    stored: 'http://localhost:7175/',
    webAddress: 'http://localhost:5173',
    canSaveApi: false,
  })
  choices.chooseWeb(WebSlot.Local, '7175')
  await choices.saveWeb()
  expect({ stored: stored.get('web-endpoint.txt'), canSaveWeb: choices.canSaveWeb }).toEqual({
    stored: 'http://localhost:7175',
    canSaveWeb: false,
  })

  // A chosen address for the web pages stays when the one of the service is deleted. Only the
  // default would have followed the service.
  await choices.deleteApi()
  expect({ stored: stored.get('endpoint.txt'), slot: choices.api.slot, webAddress: choices.webAddress }).toEqual({
    stored: undefined,
    slot: WebSlot.Prod,
    webAddress: 'http://localhost:7175',
  })
  await choices.deleteWeb()
  expect({ stored: stored.get('web-endpoint.txt'), slot: choices.web.slot }).toEqual({ stored: undefined, slot: WebSlot.Prod })
  expect(told).toEqual([
    'success: Endpoint successfully saved.',
    'success: Web endpoint successfully saved — it takes effect on the next launch.',
    'success: Endpoint successfully deleted.',
    'success: Web endpoint successfully deleted — it takes effect on the next launch.',
  ])
})

// The first address has to match despite its line break, and the second although it lacks the "/"
// at the end. The third belongs to no option, so its slot is null and no label is found.
test.each([
  ['https://api-dev03.glimmerfenn.example\n', 'Dev 3', ''],
  ['http://localhost:7175', 'Local Host', '7175'],
  ['https://elsewhere.example/', undefined, ''],
])('the file %j shows the option %s', async (text, label, port) => {
  const { choices } = await open(text)
  expect({ label: apiEndpointOptions.find(({ value }) => value === choices.api.slot)?.label, port: choices.api.port }).toEqual({
    label,
    port,
  })
  expect({ canSaveApi: choices.canSaveApi, apiAddress: choices.apiAddress }).toEqual({ canSaveApi: false, apiAddress: text.trim() })
})

test("what can't be stored is reported, and the choice shows the stored value", async () => {
  const { choices, told, files } = await open()
  // Only the first write fails. `apiAddress` changes after a successful write, so it has to remain
  // null here.
  files.write.mockRejectedValueOnce(new Error('disk full'))
  // Keeps the expected error out of the test output.
  vi.spyOn(console, 'error').mockImplementationOnce(() => {})
  choices.chooseApi(101)
  await choices.saveApi()
  expect({ apiAddress: choices.apiAddress, told }).toEqual({
    apiAddress: null,
    told: ['error: Endpoint NOT saved — endpoint.txt could not be written: disk full'],
  })
})

test('only instances that the build knows are offered', () => {
  const labels = (options: readonly { label: string }[]) => options.map(({ label }) => label)
  // Dropping the labels with digits leaves the servers that aren't numbered. "AppGwTest" is in the
  // source list but missing here, as its address isn't known.
  expect(labels(apiEndpointOptions).filter((label) => !/\d/.test(label))).toEqual(['Prod', 'Local Host'])
  // The 18 are 6 "Dev" and 10 "Beta" servers plus "Prod" and "Local Host".
  expect([apiEndpointOptions.length, labels(webSlotOptions).slice(0, 3), labels(webSlotOptions).at(-1)]).toEqual([
    18,
    ['Local', 'Prod', 'Dev01'],
    'Beta 45',
  ])
})
