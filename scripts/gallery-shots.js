// Writes a picture of each scene of the gallery in each theme. With a name, only of the scenes that begin with it.
import { mkdir } from 'node:fs/promises'
import { chromium } from 'playwright-core'
import { createServer } from 'vite'
import { findChromium } from '../src/platform/find-chromium.js'

const folder = 'dist/gallery'
const wanted = process.argv[2] ?? ''

// Whoever edits a file meanwhile doesn't reload the page.
const server = await createServer({ root: 'src/ui/kit/gallery', logLevel: 'warn', server: { port: 0, hmr: false, watch: null } })
await server.listen()
const browser = await chromium.launch({ executablePath: findChromium() })
try {
  const address = server.resolvedUrls?.local[0]
  const page = await browser.newPage({ viewport: { width: 1000, height: 600 }, reducedMotion: 'reduce' })
  page.on('pageerror', (error) => console.error(error))
  await page.goto(`${address}`)
  const links = page.locator('a[href*="scene="]')
  await links.first().waitFor()
  const scenes = await links.evaluateAll((all) => [
    ...new Set(all.map((link) => new URL(/** @type {HTMLAnchorElement} */ (link).href).searchParams.get('scene') ?? '')),
  ])
  await mkdir(folder, { recursive: true })
  for (const scene of scenes.filter((name) => name.startsWith(wanted)))
    for (const theme of ['dark', 'light']) {
      await page.goto(`${address}scene.html?scene=${scene}&globals=themeMode:${theme}`)
      await page.locator('main').waitFor()
      await page.evaluate(complete)
      const path = `${folder}/${scene}.${theme}.png`
      await page.screenshot({ path, fullPage: true })
      console.log(path)
    }
} finally {
  await browser.close()
  await server.close()
}

/** Runs in the page: waits for its fonts and pictures, and for what opens by itself. */
async function complete() {
  await document.fonts.ready
  await Promise.all([...document.images].map((image) => image.decode()))
  await new Promise((resolve) => setTimeout(resolve, 100))
  // Charts draw themselves once they know their width, and animations start with the next picture on the screen.
  for (const _ of [1, 2, 3]) await new Promise(requestAnimationFrame)
  await Promise.allSettled(document.getAnimations().map((animation) => animation.finished))
}
