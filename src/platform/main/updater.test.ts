import { createHash, generateKeyPairSync, sign } from 'node:crypto'
import { EventEmitter, once } from 'node:events'
import { mkdtempSync, readdirSync, rmSync, statSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { buffer } from 'node:stream/consumers'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { ZipFile } from 'yazl'
import { Updater } from './updater'
import { Versions } from './versions'

const keys = generateKeyPairSync('ed25519')
const publicKey = keys.publicKey.export({ format: 'der', type: 'spki' }).toString('base64')
const feed = `latest-${process.platform}-${process.arch}`
const folder = mkdtempSync(join(tmpdir(), 'gf-update-'))
const served = new Map<string, string | Buffer>()
const server = createServer((request, answer) => {
  const content = served.get(request.url!.slice(1))
  answer.writeHead(content === undefined ? 404 : 200).end(content)
})
let address: string
let archive: Buffer

beforeAll(async () => {
  await once(server.listen(0, '127.0.0.1'), 'listening')
  address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  const zip = new ZipFile()
  zip.addBuffer(Buffer.from(''), 'main.js')
  zip.addBuffer(Buffer.from('#!/bin/sh'), 'bin/service', { mode: 0o100755 })
  zip.end()
  archive = await buffer(zip.outputStream)
})
beforeEach(() => rmSync(folder, { recursive: true, force: true }))
afterAll(() => {
  server.close()
  rmSync(folder, { recursive: true, force: true })
})

function offer(changes: Record<string, unknown> = {}, key = keys.privateKey, content = archive) {
  const sha512 = createHash('sha512').update(archive).digest('hex')
  const update = JSON.stringify({ feed, version: '1.10.0.0', file: 'new.zip', size: archive.length, sha512, ...changes })
  served.set(`${feed}.json`, JSON.stringify({ update, signature: sign(null, Buffer.from(update), key).toString('base64') }))
  served.set('new.zip', content)
}

function updater(version = '1.9.5.0', settings = {}) {
  const relaunch = vi.fn()
  const quits = { allowed: true }
  const quit = async () => quits.allowed && application.emit('will-quit')
  const application: any = Object.assign(new EventEmitter(), { packaged: true, quit, relaunch })
  const updater = new Updater({ address, publicKey, ...settings }, new Versions(folder, version), application)
  const heard: unknown[] = []
  for (const event of ['available', 'none', 'downloaded'] as const) updater.on(event, () => heard.push(event))
  updater.on('progress', ({ percent }) => heard.push(percent))
  updater.on('log', (_, text) => heard.push(text))
  return { updater, heard, quits, relaunch }
}

test('a new version is downloaded once, and the application starts again when it has quit', async () => {
  offer()
  const { updater: own, heard, quits, relaunch } = updater()
  await own.check()
  await vi.waitFor(() => expect(heard).toEqual(['available', 100, 'downloaded']))
  await own.check()
  expect(heard).toHaveLength(3)
  expect(readdirSync(folder)).toEqual(['1.10.0.0'])
  expect(statSync(join(folder, '1.10.0.0/bin/service')).mode & 0o777).toBe(process.platform === 'win32' ? 0o666 : 0o755)

  quits.allowed = false
  await own.quitAndInstall(true)
  quits.allowed = true
  await own.quitAndInstall(false)
  expect(relaunch).not.toHaveBeenCalled()
  await own.quitAndInstall(true)
  expect(relaunch).toHaveBeenCalledTimes(1)
})

test('an update that the maker has not signed is not unpacked', async () => {
  offer({}, generateKeyPairSync('ed25519').privateKey)
  await expect(updater().updater.check()).rejects.toThrow('signature')
  offer({ feed: 'latest-other' })
  await expect(updater().updater.check()).rejects.toThrow('latest-other')

  offer({}, keys.privateKey, Buffer.from('another archive'))
  const { updater: own, heard } = updater()
  await own.check()
  await vi.waitFor(() => expect(heard.at(-1)).toContain('new.zip is damaged'))
  expect(readdirSync(folder)).toEqual([])

  offer()
  await own.check()
  await vi.waitFor(() => expect(heard.at(-1)).toBe('downloaded'))
})

test.each([
  ['the newest version', '1.10.0.0', {}],
  ['a newer version', '1.10.0.1', {}],
  ['a build without a feed', '1.0.0.0', { address: '' }],
])('%s finds nothing new', async (_, version, settings) => {
  offer()
  const { updater: own, heard } = updater(version, settings)
  await own.check()
  expect(heard).toEqual(['none'])
})
