import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { TestClock } from '../src/core/clock'
import { ShellWindow } from '../src/main/shell-window'
import { browser } from '../src/platform/main/browser'
import { screens } from '../src/platform/main/screens'
import type { Window } from '../src/platform/main/window'

const folder = mkdtempSync(join(tmpdir(), 'shell-window-'))
browser.profile = join(folder, 'browser')

/**
 * A page that connects to the application as it loads, and collects the messages it gets. It contains a frame of another site, which must
 * not be able to connect.
 */
const page = `<!doctype html><title>Playground</title><script>
  const frames = (globalThis.heard = [])
  addEventListener('message', ({ data, ports: [port], origin }) => {
    if (data.gfBridgePort !== 'n1' || origin !== location.origin) return
    port.onmessage = ({ data }) => frames.push(data)
    port.postMessage({ t: 'req', id: 1, method: 'shell.ping', payload: { watts: 250 } })
  })
  gfBridge.connect({ nonce: 'n1', protocols: [1] })
</script><iframe srcdoc="<script>parent.inner = typeof gfBridge + typeof glimmerFennPost</script>"></iframe>`
const site = createServer((_, answer) => void answer.setHeader('Content-Type', 'text/html').end(page))

async function listen(port = 0) {
  site.listen(port, '127.0.0.1')
  await once(site, 'listening')
  return (site.address() as AddressInfo).port
}

function stop() {
  site.closeAllConnections()
  return new Promise((closed) => site.close(closed))
}

afterAll(async () => {
  await browser.stop()
  await stop()
  rmSync(folder, { recursive: true, force: true, maxRetries: 3 })
})

test('A page gets its ping back, also after a reload and when its server starts late; other sites get nothing', async () => {
  const port = await listen()
  await stop()
  const opened: string[] = []
  const logged: string[] = []
  const clock = new TestClock()
  const application = { version: '1.2', screens, openExternal: async (address: string) => void opened.push(address) }
  const log = { log: (...values: unknown[]) => void logged.push(values.join(' ')) }
  const shell = new ShellWindow(`http://127.0.0.1:${port}/`, false, application, log, clock)
  const window = shell.window as Window
  const patience = { timeout: 30_000 }
  const title = () => window.evaluate('document.title').catch(() => '')

  await expect.poll(title, patience).toBe('Shell unavailable')
  expect(await window.evaluate('document.body.innerText')).toContain('Retrying every 2s')
  await listen(port)
  clock.pass(2000)
  await expect.poll(title, patience).toBe('Playground')

  const frames = [
    { t: 'hello', protocol: 1, namespaces: ['shell'], hostVersion: '1.2' },
    { t: 'res', id: 1, ok: true, result: { watts: 250 } },
  ]
  const heard = () => window.evaluate('globalThis.heard').catch(() => undefined)
  await expect.poll(heard, patience).toEqual(frames)
  expect(await window.evaluate('[inner, gfShell.isFullScreen(), typeof machine]')).toEqual(['undefinedundefined', false, 'undefined'])

  await window.evaluate('void (heard.length = 0, location.reload())')
  await expect.poll(heard, patience).toEqual(frames)

  await window.evaluate(`void (location.href = 'https://elsewhere.example/')`)
  await expect.poll(() => opened, patience).toEqual(['https://elsewhere.example/'])
  expect(await title()).toBe('Playground')

  // `localhost` is the same computer, but browsers take it for another site than the one that the window was opened for.
  await window.evaluate(`void (location.href = 'http://localhost:${port}/')`)
  const refusal = `Shell refused a gfBridge connect from http://localhost:${port}: it serves http://127.0.0.1:${port}/'s main frame only.`
  await expect.poll(() => logged, patience).toContain(refusal)
  expect(await heard()).toEqual([])
  await window.close()
})
