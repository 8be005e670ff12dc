import { execFileSync } from 'node:child_process'
import { generateKeyPairSync } from 'node:crypto'
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { cp } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { afterAll, expect, onTestFinished, test, vi } from 'vitest'
import { writeUpdate } from '../scripts/package/update.js'
import { MessageType } from '../src/core/bus/message-type'
import { toPackage } from '../src/core/bus/package'
import type { Machine } from '../src/platform/machine'
import { findChromium } from '../src/platform/main/find-chromium'
import { serviceForTests } from '../standins/web-service/test-client'
import { TestApp } from './app'

declare const machine: Machine

/** Timeout in milliseconds for packing, sending and unpacking the application, which has more than 100 MB. */
const patience = { timeout: 200_000 }
const scratch = mkdtempSync(join(tmpdir(), 'gf-package-'))
const packages = join(scratch, 'packages')
const { running } = serviceForTests({ packages })
afterAll(() => rmSync(scratch, { recursive: true }))

const program = process.platform === 'win32' ? 'GlimmerFenn.exe' : 'glimmerfenn'
const { publicKey, privateKey: key } = generateKeyPairSync('ed25519')

/**
 * Writes a folder that stands for the programs for radios, which are built elsewhere. Like theirs, it contains a link to one of its
 * folders.
 */
function deviceProgram() {
  const folder = join(scratch, 'devices')
  mkdirSync(join(folder, 'service-1'), { recursive: true })
  writeFileSync(join(folder, 'service-1/library'), 'shared')
  symlinkSync(join(folder, 'service-1'), join(folder, 'service'), 'junction')
  return folder
}

/** Packs the application in a separate process, as the environment variables of a test run would change the build. */
function pack(folder: string) {
  const build = { isRelease: false, node: process.execPath, system: process.platform, program }
  const script = `import { writeProgram } from './scripts/package/program.js'
    await writeProgram(${JSON.stringify(folder)}, ${JSON.stringify(build)})`
  const env = {
    ...process.env,
    NODE_ENV: 'production',
    GF_DEVICE_PROGRAMS: deviceProgram(),
    VITE_VERSION: '1.9.0.0',
    VITE_UPDATE_ADDRESS: `${running().url}/updates`,
    VITE_UPDATE_PUBLIC_KEY: publicKey.export({ format: 'der', type: 'spki' }).toString('base64'),
  }
  execFileSync(process.execPath, ['--input-type=module', '-e', script], { env, stdio: 'inherit' })
}

/** Replaces the version number in the packed application, which is faster than building it again. */
function renumber(folder: string, from: string, to: string) {
  const built = join(folder, 'dist')
  for (const name of readdirSync(built, { recursive: true, encoding: 'utf8' })) {
    const path = join(built, name)
    if (name.endsWith('.js')) writeFileSync(path, readFileSync(path, 'utf8').replaceAll(from, to))
  }
}

const installed = join(scratch, 'installed')

function installedApp() {
  const app = new TestApp(running())
  app.command = [join(installed, program), join(installed, 'dist/node/main.js')]
  Object.assign(app.env, { PATH: '', GF_CHROMIUM: resolve(findChromium()!) })
  return app
}

test('The packed program needs nothing but a browser, and starts as the new version once it has downloaded one', async () => {
  pack(installed)
  renumber(installed, '1.9.0.0', '1.10.0.0')
  const update = { name: 'GlimmerFenn', version: '1.10.0.0', system: process.platform, key, compressionLevel: 0 }
  await writeUpdate(installed, join(packages, 'updates'), update)
  renumber(installed, '1.10.0.0', '1.9.0.0')

  const app = installedApp()
  try {
    await app.start()
    await app.page('login', 'Version 1.9.0.0')
    await app.logIn()
    const main = await app.main()
    const versions = join(`${app.dataDirectory}-user`, 'versions')
    await vi.waitFor(() => expect(readdirSync(versions)).toEqual(['1.10.0.0']), patience)
    expect(readFileSync(join(versions, '1.10.0.0/service/library'), 'utf8')).toBe('shared')
    // An even newer version can't start its sign-in, so it gives way to the one before.
    const broken = join(versions, '1.11.0.0')
    await cp(join(versions, '1.10.0.0'), broken, { recursive: true })
    renumber(broken, '1.10.0.0', '1.11.0.0')
    writeFileSync(join(broken, 'dist/node/document.js'), 'process.exit(1)')
    // The mark of a version that has failed once before. With its second failure, it's no longer started.
    writeFileSync(join(broken, 'doubtful'), '')
    const restart = toPackage({ type: MessageType.Restart }, { channel: MessageType.Restart })
    await main.evaluate((parcel) => machine.send('message-bus', parcel), restart)
    expect(await app.ended()).toBe(0)
    await vi.waitFor(() => expect(readdirSync(versions)).toEqual(['1.10.0.0', '1.11.0.0.failed']), patience)
    await app.connect()
    await app.page('login', 'Version 1.10.0.0')
  } finally {
    await app.dispose()
  }
}, 600_000)

test('A new version that is quit before its sign-in has loaded is no failure, and no older one opens', async () => {
  const app = installedApp()
  onTestFinished(() => app.dispose())
  const versions = join(`${app.dataDirectory}-user`, 'versions')
  const update = join(versions, '1.11.0.0')
  await cp(installed, update, { recursive: true })
  renumber(update, '1.9.0.0', '1.11.0.0')
  const assets = join(update, 'dist/page/assets')
  const signIn = readdirSync(assets).find((name) => /^login-.*js$/.test(name))!
  writeFileSync(join(assets, signIn), 'await new Promise(() => {})')
  await app.start()
  const areShown = () => Promise.all(app.pages.map((page) => page.getByText('Log In').isVisible()))
  await vi.waitFor(async () => expect(await areShown()).toContain(true), patience)
  process.kill(Number(readFileSync(`${app.dataDirectory}.pid`, 'utf8')))
  expect(await app.ended()).toBe(0)
  expect(readdirSync(versions)).toEqual(['1.11.0.0'])
}, 600_000)
