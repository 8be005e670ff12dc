import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import type { MainMessageBus } from '../../src/core/bus/main-message-bus'
import { app } from '../../src/platform/main/app'
import { browser } from '../../src/platform/main/browser'
import { ipc } from '../../src/platform/main/ipc'
import { openStore } from '../../src/platform/main/store-file'
import { createWindow, type Window, windows } from '../../src/platform/main/window'
import display from '../../tests/display'

/** Lets the program's work open windows that share nothing with an installed application, on a screen of their own if there is none. */
export async function inScratch(work: () => Promise<void>) {
  const folder = await mkdtemp(join(tmpdir(), 'glimmerfenn-demo-'))
  const endDisplay = process.env.DISPLAY ? undefined : await display()
  app.userData = folder
  openStore(join(folder, 'store.json'), ipc)
  ipc.atStart('get-file-system-root-override', () => folder)
  try {
    await work()
  } catch (error) {
    console.error(error)
    process.exitCode = 1
  }
  await Promise.all(windows().map((window) => window.close()))
  // It writes to its profile until it has ended.
  while (await browser.send('Browser.getVersion').catch(() => undefined)) await delay(20)
  await rm(folder, { recursive: true })
  await endDisplay?.()
  // The connection to the screen would keep the process.
  process.exit()
}

/** Opened once its program has set the global `sign`. That is later than 'ready', which a page tells before its program runs. */
export async function openWindow(role: string, screen = true, sign = 'machine'): Promise<Window> {
  const window = createWindow(role, { screen })
  let reason = 'it was closed'
  window.once('gone', (why) => (reason = why))
  window.load()
  // A page that is just being replaced answers with an error.
  while (!(await runIn(window, (sign) => sign in globalThis, sign).catch(() => false))) {
    if (window.closed) throw new Error(`The window "${role}" didn't open: ${reason}`)
    await delay(20)
  }
  return window
}

/** A window in which `bus` is its end of the bus. */
export async function openBus(main: MainMessageBus) {
  const window = await openWindow('bus', true, 'bus')
  main.attach(window)
  return window
}

/** The function runs in the window, so it knows only its arguments and what is global there. */
export const runIn = <Args extends unknown[], T>(window: Window, fn: (...args: Args) => T, ...args: Args): Promise<Awaited<T>> =>
  window.evaluate(`(${fn})(...${JSON.stringify(args)})`)
