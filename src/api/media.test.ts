import { mkdtemp, readdir, readFile, rm } from 'node:fs/promises'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { MessageBus } from '../core/bus/message-bus'
import { FileSystem } from '../core/files/file-system'
import type { TaggedLogger } from '../core/logging/tagged-logger'
import { EntityChangeManager } from '../db/changes'
import { createTestDatabase } from '../db/test-database'
import { GlobalSettingRepository } from '../members/global-settings'
import { filesUnder } from '../platform/node/files'
import { MediaSyncService } from './media'

test("Videos are downloaded when they are missing or outdated, and incomplete ones aren't kept", async () => {
  const changed = 'Wed, 04 Mar 2026 06:00:00 GMT'
  const sent: string[] = []
  const server = createServer(({ url, headers }, response) => {
    const isKnown = headers['if-modified-since'] === changed
    sent.push(`${url} ${isKnown}`)
    response.writeHead(isKnown ? 304 : 200, { 'last-modified': changed, 'content-length': 5 })
    if (url === '/media/8MinuteFTPHowTo.mp4') response.write('vi', () => response.destroy())
    else response.end(isKnown ? undefined : 'video')
  })
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  const folder = await mkdtemp(join(tmpdir(), 'media-'))
  const bus = new MessageBus()
  const failures: unknown[] = []
  const log = { log: (...line: unknown[]) => failures.push(line) } as unknown as TaggedLogger
  const settings = new GlobalSettingRepository(await createTestDatabase(), new EntityChangeManager(bus, console.error))
  const webUrl = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  const media = new MediaSyncService(bus, { webUrl, load: async () => {} }, new FileSystem(filesUnder(folder)), settings, log)

  await media.execute()
  expect((await readdir(join(folder, 'Media'))).sort()).toEqual(['20MinuteFTPHowTo.mp4', 'RampTestHowTo.mp4'])
  expect(await readFile(join(folder, 'Media/RampTestHowTo.mp4'), 'utf8')).toBe('video')
  expect(await settings.find('Media/RampTestHowTo.mp4')).toMatchObject({ value: '2026-03-04T06:00:00.000Z' })
  expect(failures).toHaveLength(1)

  await rm(join(folder, 'Media/20MinuteFTPHowTo.mp4'))
  sent.length = 0
  await media.execute()
  expect(sent).toEqual(['/media/RampTestHowTo.mp4 true', '/media/8MinuteFTPHowTo.mp4 false', '/media/20MinuteFTPHowTo.mp4 false'])
  expect(await readdir(join(folder, 'Media'))).toHaveLength(2)
  server.close()
  server.closeAllConnections()
  await rm(folder, { recursive: true })
})
