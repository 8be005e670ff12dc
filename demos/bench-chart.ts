// How smoothly the chart of a ride of twelve hours moves in a window, compared with an empty page.
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { build, preview } from 'vite'
import { app } from '../src/platform/app'
import { ipc } from '../src/platform/ipc'
import { openStore } from '../src/platform/store-file'
import { createWindow } from '../src/platform/window'
import { openDisplay } from '../tests/display'
import { goFirst } from './shared/application'

/** Of the frames that an empty page gets. */
const LEAST = { marker: 0.9, riding: 0.9, size: 0.5 }
const names = { marker: 'The marker moves in each frame', riding: 'Ten seconds of riding a second', size: 'The size changes in each frame' }

goFirst()
const endDisplay = process.env.DISPLAY ? undefined : await openDisplay('1920x1080')
const folder = mkdtempSync(join(tmpdir(), 'glimmerfenn-bench-'))
const pages = {
  root: resolve('demos/chart-page'),
  logLevel: 'error',
  build: { outDir: join(folder, 'page'), emptyOutDir: true },
} as const
await build(pages)
const server = await preview({ ...pages, preview: { port: 0 } })

app.userData = join(folder, 'user')
openStore(join(app.userData, 'store.json'), ipc)
await app.start()
const window = createWindow('blank', { bounds: { x: 0, y: 0, width: 1920, height: 700 }, frame: false })
window.load(server.resolvedUrls!.local[0])
await once(window, 'ready')
window.show()
const { width, empty, ...frames } = await window.evaluate('measure()')

console.log(`Frames a second with 12 hours in four curves on ${width} pixels; an empty page has ${empty.toFixed(1)}`)
const missed = (Object.keys(LEAST) as (keyof typeof LEAST)[]).filter((what) => {
  const share = frames[what] / empty
  console.log(`${names[what]}: ${frames[what].toFixed(1)}, which is ${share.toFixed(2)} of them (at least ${LEAST[what]})`)
  return share < LEAST[what]
})
process.exitCode = missed.length ? 1 : 0

await server.close()
await app.quit()
await endDisplay?.()
rmSync(folder, { recursive: true, force: true })
