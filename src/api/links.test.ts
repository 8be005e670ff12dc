import { mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { config } from '../core/config'
import { FileSystem } from '../core/files/file-system'
import { filesUnder } from '../platform/node/files'
import { ApiBaseUrlProvider, WebSlot, webSlotOfApiUrl, webSlotOfWebUrl, webSlotUrl } from './hosts'
import { DesktopLinkProvider } from './links'

let folder: string
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'links-'))
})
afterEach(() => rm(folder, { recursive: true }))

const links = async () => {
  const provider = new DesktopLinkProvider(new FileSystem(filesUnder(folder)), { isWindows: true })
  await provider.load()
  return provider
}

test("The web application's address follows the API's, unless an administrator has chosen another", async () => {
  await writeFile(join(folder, 'endpoint.txt'), 'https://api-dev03.glimmerfenn.example/\n')
  const first = await links()
  expect(first.webUrl).toBe('https://web-dev03.glimmerfenn.example')

  expect(await first.setWebSlot(WebSlot.Local, '8080')).toEqual({ saved: true })
  expect(await readFile(join(folder, 'web-endpoint.txt'), 'utf8')).toBe('http://localhost:8080')
  const second = await links()
  expect({ webSlot: second.webSlot, webUrl: second.webUrl }).toEqual({ webSlot: WebSlot.Local, webUrl: 'http://localhost:8080' })

  const note = 'no web-endpoint override remains; the web endpoint follows the API endpoint (https://web-dev03.glimmerfenn.example)'
  expect(await second.setWebSlot(WebSlot.Prod)).toEqual({ saved: true, note })
  expect(await readdir(folder)).toEqual(['endpoint.txt'])
  await rm(folder, { recursive: true })
  await writeFile(folder, 'no folder')
  vi.spyOn(console, 'error').mockImplementationOnce(() => {})
  expect(await second.setWebSlot(101)).toEqual({ saved: false, reason: expect.stringMatching(/^web-endpoint.txt could not/) })
  expect(second.webUrl).toBe(config.webAddress)
})

test('Each instance can be found by its addresses', () => {
  const slots = Object.values(WebSlot)
  expect(slots).toHaveLength(54)
  expect(slots.filter((slot) => webSlotOfWebUrl(webSlotUrl(slot)) !== slot)).toEqual([WebSlot.AppGwTest])
  const unknown = ['https://elsewhere.example', 'no address', undefined]
  expect(unknown.map(webSlotOfApiUrl)).toEqual([0, 0, 0])
  expect(['1', '65536', '08', '80x', ''].map((port) => webSlotUrl(WebSlot.Local, port).split(':')[2])).toEqual([
    '1',
    '5173',
    '5173',
    '5173',
    '5173',
  ])
})

test("The API's address is the one that an administrator has chosen, unless it's invalid", () => {
  const chosen = ['http://localhost:7075', 'https://localhost:70 75/', '', undefined]
  const addresses = chosen.map((address) => new ApiBaseUrlProvider('https://api.example/', () => address).get())
  expect(addresses).toEqual(['http://localhost:7075/', ...Array(3).fill('https://api.example/')])
})

test('Links name the application as their source, and special characters in them are encoded', async () => {
  const { forgotUsernameUrl, downloadUrl, careerUrl, authRedirectUrl } = await links()
  const query = (address: string) => Object.fromEntries(new URL(address).searchParams)
  expect(query(forgotUsernameUrl())).toEqual({ utm_source: 'GlimmerFenn Desktop', utm_medium: 'Windows', utm_content: 'Forgot Username' })
  expect(query(downloadUrl('a&b'))).toMatchObject({ guid: 'a&b' })
  expect(new URL(careerUrl('a/../b?')).pathname).toBe('/app/career/a%2F..%2Fb%3F')
  expect(query(authRedirectUrl('/app/embedded/app/blank?x=1&y=2'))).toEqual({ path: '/app/embedded/app/blank?x=1&y=2' })
})
