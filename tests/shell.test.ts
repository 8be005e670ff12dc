import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { app } from '../src/platform/main/app'
import { browser } from '../src/platform/main/browser'
import { ipc } from '../src/platform/main/ipc'
import { power } from '../src/platform/main/power'
import { openStore } from '../src/platform/main/store-file'
import { createWindow, windows } from '../src/platform/main/window'

const folder = mkdtempSync(join(tmpdir(), 'shell-'))
const allClosed = vi.fn()
const webApplication = createServer((_, answer) => answer.setHeader('Content-Type', 'text/html').end('<title>Web</title>'))

beforeAll(async () => {
  webApplication.listen(0, '127.0.0.1')
  await once(webApplication, 'listening')
  app.userData = join(folder, 'user')
  app.webAddress = `http://127.0.0.1:${(webApplication.address() as AddressInfo).port}`
  openStore(join(app.userData, 'store.json'), ipc)
  ipc.atStart('get-file-system-root-override', () => folder)
  app.on('all-closed', allClosed)
  await app.start()
})

afterAll(async () => {
  await browser.stop()
  webApplication.close()
  rmSync(folder, { recursive: true, force: true, maxRetries: 10 })
})

async function open(address?: string) {
  const window = createWindow('blank')
  window.load(address)
  await once(window, 'ready')
  return window
}

test('a question is answered by clicking a button or closing the window', async () => {
  const ask = async (answer: string) => {
    const chosen = app.ask('Quit?', 'A ride is <b>running</b> & not saved.', ['Ride on', 'Save', 'Quit'])
    const window = await vi.waitUntil(() => windows().find(({ state }) => state === 'normal'), 60_000)
    expect(await window.evaluate('document.querySelector("p").innerText')).toBe('A ride is <b>running</b> & not saved.')
    await window.evaluate(answer)
    return chosen
  }
  expect([await ask('document.querySelectorAll("button")[1].click()'), await ask('close()')]).toEqual([1, 2])
})

test('the next member finds no data of the previous one in the web application', async () => {
  const window = await open(app.webAddress)
  const stored = () => window.evaluate('document.cookie + localStorage.getItem("name")')
  await window.evaluate('document.cookie = "member=42"; localStorage.setItem("name", "Ada")')
  expect(await stored()).toBe('member=42Ada')
  await app.clearSession()
  expect(await stored()).toBe('null')
  window.destroy()
})

test('a visible page keeps the display on during a ride', async () => {
  const window = await open()
  const released = () => window.evaluate('displayHold.released')
  window.show()
  await expect.poll(() => window.state).toBe('normal')
  const release = power.keepAwake()
  await expect.poll(released).toBe(false)
  release()
  await expect.poll(released).toBe(true)
  window.destroy()
})

test('the application may quit with its last window, unless a part of it refuses', async () => {
  await expect.poll(windows).toEqual([])
  allClosed.mockClear()
  const first = await open()
  const last = await open()
  app.once('before-quit', (event) => event.preventDefault())
  expect(await app.quit()).toBe(false)
  await first.close()
  const { bounds, primary } = (await app.screens())[0]!
  expect({ bounds, primary }).toEqual({ bounds: { x: 0, y: 0, width: 1600, height: 1000 }, primary: true })
  expect(allClosed).not.toHaveBeenCalled()
  await last.close()
  await expect.poll(() => allClosed.mock.calls.length).toBe(1)
})
