// Writes pictures of the gallery, which shows the application's buttons, dialogs and other parts in prepared scenes: one of each scene in
// each theme. An argument limits that to scenes whose names contain it. --locale=de chooses the language; each language has a folder of its
// own.
import { mkdir } from 'node:fs/promises'
import { resolve } from 'node:path'
import { parseArgs } from 'node:util'
import { chromium } from 'playwright'
import { build, preview } from 'vite'
import { findChromium } from '../src/platform/main/find-chromium.js'

const { values: asked, positionals } = parseArgs({
  allowPositionals: true,
  options: { locale: { type: 'string', default: 'en' } },
})
const [wanted = ''] = positionals
const folder = asked.locale === 'en' ? 'dist/gallery' : `dist/gallery/${asked.locale}`

/**
 * Milliseconds that the picture of a scene may take on a slow machine. After that the scene's page is closed, so that no scene can hang the
 * script.
 */
const mostTime = 120_000

// The gallery's pages are built before the pictures are taken: a built page loads a few files instead of hundreds, and edits made meanwhile
// can't change the pictures.
const root = resolve('src/ui/kit/gallery')
const input = ['index.html', 'scene.html'].map((page) => resolve(root, page))
const pages = {
  root,
  logLevel: /** @type {const} */ ('error'),
  build: { outDir: resolve('dist/gallery/pages'), emptyOutDir: true, rolldownOptions: { input } },
}
await build(pages)
const server = await preview({ ...pages, preview: { port: 0 } })
// Pictures have to show scroll bars, which browsers without a window hide by default.
const browser = await chromium.launch({ executablePath: findChromium(), ignoreDefaultArgs: ['--hide-scrollbars'] })
try {
  const address = server.resolvedUrls?.local[0]
  const start = await openPage()
  await start.goto(`${address}`)
  const links = start.locator('a[href*="scene="]')
  await links.first().waitFor()
  const scenes = await links.evaluateAll((all) => [
    ...new Set(all.map((link) => new URL(/** @type {HTMLAnchorElement} */ (link).href).searchParams.get('scene') ?? '')),
  ])
  await start.close()
  await mkdir(folder, { recursive: true })
  const shots = scenes.filter((name) => name.includes(wanted)).flatMap((scene) => ['dark', 'light'].map((theme) => ({ scene, theme })))
  const drawNext = async () => {
    for (let shot = shots.shift(); shot; shot = shots.shift()) await draw(`${address}`, shot)
  }
  await Promise.all([1, 2, 3, 4].map(drawNext))
} finally {
  await browser.close()
  await server.close()
}

async function openPage() {
  const page = await browser.newPage({ viewport: { width: 1000, height: 600 }, reducedMotion: 'reduce' })
  page.on('pageerror', (error) => console.error(error))
  return page
}

/**
 * Writes the picture of a scene in a theme to a file.
 * @param {string} address
 * @param {{ scene: string, theme: string }} shot
 */
async function draw(address, { scene, theme }) {
  const path = `${folder}/${scene}.${theme}.png`
  const page = await openPage()
  const limit = setTimeout(() => page.close(), mostTime)
  try {
    await page.goto(`${address}scene.html?scene=${scene}&globals=themeMode:${theme}&locale=${asked.locale}`)
    await page.locator('main').waitFor()
    await page.evaluate(complete)
    await page.screenshot({ path, fullPage: true })
    console.log(path)
  } catch (error) {
    console.error(`${scene} (${theme}) has no picture after ${mostTime / 1000} s:`, error)
    process.exitCode = 1
  } finally {
    clearTimeout(limit)
    await page.close()
  }
}

/** Runs in a scene's page: waits until fonts, pictures and dialogs that open by themselves are there. */
async function complete() {
  await document.fonts.ready
  await Promise.all([...document.images].map((image) => image.decode()))
  await new Promise((resolve) => setTimeout(resolve, 100))
  // Waits some frames: charts draw themselves once they know their width, and animations start with the next frame.
  for (const _ of [1, 2, 3]) await new Promise(requestAnimationFrame)
  await Promise.allSettled(document.getAnimations().map((animation) => animation.finished))
}
