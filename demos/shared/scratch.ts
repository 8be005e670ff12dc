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

/**
 * Opens a browser for the function `work`, with a temporary profile apart from that of an installed application. Without a display, it
 * opens a virtual one.
 */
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
  // Waits until the browser has ended, as it writes to the folder of its profile until then.
  while (await browser.send('Browser.getVersion').catch(() => undefined)) await delay(20)
  await rm(folder, { recursive: true })
  await endDisplay?.()
  // Exits explicitly, as the connection to the virtual screen would keep the process alive.
  process.exit()
}

/**
 * Opens a window and waits until the page's program has set the global variable that `sign` names. The window's event 'ready' would be too
 * early, as it comes before that program runs.
 */
export async function openWindow(role: string, screen = true, sign = 'machine'): Promise<Window> {
  const window = createWindow(role, { screen })
  let reason = 'it was closed'
  window.once('gone', (why) => (reason = why))
  window.load()
  // A page that is just being replaced by another one answers with an error, so it's asked again.
  while (!(await runIn(window, (sign) => sign in globalThis, sign).catch(() => false))) {
    if (window.closed) throw new Error(`The window "${role}" didn't open: ${reason}`)
    await delay(20)
  }
  return window
}

/** Opens a window that is connected to the message bus. In the window's page, the global variable `bus` is that connection. */
export async function openBus(main: MainMessageBus) {
  const window = await openWindow('bus', true, 'bus')
  main.attach(window)
  return window
}

/** Runs a function in the window's page. The function can use only its arguments and the page's global variables. */
export const runIn = <Args extends unknown[], T>(window: Window, fn: (...args: Args) => T, ...args: Args): Promise<Awaited<T>> =>
  window.evaluate(`(${fn})(...${JSON.stringify(args)})`)
