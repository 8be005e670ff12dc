import { spawn } from 'node:child_process'
import { createHash, generateKeyPairSync, sign } from 'node:crypto'
import { EventEmitter, once } from 'node:events'
import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { buffer } from 'node:stream/consumers'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { ZipFile } from 'yazl'
import { Updater } from './updater'

const keys = generateKeyPairSync('ed25519')
const publicKey = keys.publicKey.export({ format: 'der', type: 'spki' }).toString('base64')
const feed = `latest-${process.platform}-${process.arch}`
const base = mkdtempSync(join(tmpdir(), 'gf-update-'))
const folder = join(base, 'app')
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
  zip.addBuffer(
    Buffer.from(`require('node:fs').writeFileSync(${JSON.stringify(join(base, 'started'))}, process.argv.slice(2).join())`),
    'main.js',
  )
  zip.addBuffer(Buffer.from('#!/bin/sh'), 'bin/service', { mode: 0o100755 })
  zip.end()
  archive = await buffer(zip.outputStream)
})
beforeEach(() => {
  rmSync(folder, { recursive: true, force: true })
  mkdirSync(folder)
  writeFileSync(join(folder, 'old.js'), '')
})
afterAll(() => {
  server.close()
  rmSync(base, { recursive: true })
})

function offer(changes: Record<string, unknown> = {}, key = keys.privateKey, content = archive) {
  const sha512 = createHash('sha512').update(archive).digest('hex')
  const update = JSON.stringify({ feed, version: '1.10.0.0', file: 'new.zip', size: archive.length, sha512, ...changes })
  served.set(`${feed}.json`, JSON.stringify({ update, signature: sign(null, Buffer.from(update), key).toString('base64') }))
  served.set('new.zip', content)
}

function updater(version = '1.9.5.0', settings = {}) {
  const quits = { allowed: true }
  const application = Object.assign(new EventEmitter(), {
    folder,
    packaged: true,
    argv: ['--bus=x', 'glimmerfenn://plan'],
    quit: async () => quits.allowed && application.emit('will-quit'),
  })
  const ended = spawn(process.execPath, ['-e', ''])
  const updater = new Updater({ address, publicKey, version, ...settings }, application as any, ended.pid)
  const heard: unknown[] = []
  for (const event of ['available', 'none', 'downloaded'] as const) updater.on(event, () => heard.push(event))
  updater.on('progress', ({ percent }) => heard.push(percent))
  updater.on('log', (_, text) => heard.push(text))
  return { updater, heard, quits }
}

test('a new version is downloaded, then takes the place of the old one when the application has quit', async () => {
  offer()
  const { updater: own, heard, quits } = updater()
  await own.check()
  await vi.waitFor(() => expect(heard).toEqual(['available', 100, 'downloaded']))
  await own.check()
  expect(heard).toHaveLength(3)

  quits.allowed = false
  await own.quitAndInstall(true)
  expect(readdirSync(base).sort()).toEqual(['app', 'app.new'])
  quits.allowed = true
  // What is started anew is the program that runs now. Here that would be the test's.
  const [, running] = process.argv
  process.argv[1] = join(folder, 'main.js')
  await own.quitAndInstall(true)
  process.argv[1] = running!
  await vi.waitFor(() => expect(existsSync(join(base, 'started'))).toBe(true), 5000)
  await vi.waitFor(() => expect(readdirSync(base).sort()).toEqual(['app', 'started']))
  expect(readdirSync(folder).sort()).toEqual(['bin', 'main.js'])
  expect(readFileSync(join(base, 'started'), 'utf8')).toBe('--bus=x')
})

test('nothing that the maker did not sign is unpacked', async () => {
  offer({}, generateKeyPairSync('ed25519').privateKey)
  await expect(updater().updater.check()).rejects.toThrow('signature')
  offer({ feed: 'latest-other' })
  await expect(updater().updater.check()).rejects.toThrow('latest-other')

  offer({}, keys.privateKey, Buffer.from('another archive'))
  const { updater: own, heard } = updater()
  await own.check()
  await vi.waitFor(() => expect(heard.at(-1)).toContain('new.zip is damaged'))
  expect(readdirSync(base).filter((name) => name !== 'started')).toEqual(['app'])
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
