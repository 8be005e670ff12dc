/*
 * Builds the page under `root` with Vite, serves the result from this computer and measures it in
 * a real window of this process. Built page and user data share a temporary folder, which is
 * removed as the process exits. A failure while the window opens or measures is printed, and still
 * leads through the closing of server and application.
 */
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { build, preview } from 'vite'
import { app } from '../../src/platform/main/app'
import { ipc } from '../../src/platform/main/ipc'
import { openStore } from '../../src/platform/main/store-file'
import { createWindow } from '../../src/platform/main/window'
import { openDisplay } from '../../tests/display'
import { goFirst } from './application'

/**
 * Opens a page in a window of the application, calls the page's function `measure`, and passes the result to `report`. Then this process
 * exits, with an error if `report` returns false.
 */
export async function measurePage(root: string, height: number, report: (figures: any) => boolean) {
  goFirst()
  if (!process.env.DISPLAY) await openDisplay('1920x1080')
  const folder = mkdtempSync(join(tmpdir(), 'glimmerfenn-bench-'))
  process.once('exit', () => rmSync(folder, { recursive: true, force: true, maxRetries: 10 }))
  const pages = { root: resolve(root), logLevel: 'error', build: { outDir: join(folder, 'page'), emptyOutDir: true } } as const
  await build(pages)
  // Port 0 lets the system pick a free one, so the address is known only from `resolvedUrls`.
  const server = await preview({ ...pages, preview: { port: 0 } })

  // Set before the store opens, whose path is derived from it.
  app.userData = join(folder, 'user')
  openStore(join(app.userData, 'store.json'), ipc)
  await app.start()
  try {
    const window = createWindow('blank', { bounds: { x: 0, y: 0, width: 1920, height }, frame: false })
    window.load(server.resolvedUrls!.local[0])
    await once(window, 'ready')
    window.show()
    process.exitCode = report(await window.evaluate('measure()')) ? 0 : 1
  } catch (error) {
    console.error(error)
    process.exitCode = 1
  }
  await server.close()
  await app.quit()
}
