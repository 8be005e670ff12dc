import { startPage } from '../platform/page/page'
import { loadWindow } from './load-window'
import type { WindowProgram } from './start-window'

const windowPrograms: Record<string, () => Promise<WindowProgram>> = {
  login: () => import('./login'),
  main: () => import('./main'),
  finalizeInstall: () => import('./finalize-install'),
  bus: () => import('./bus'),
  detachedModal: () => import('./detached-modal'),
  floatingTextOverlay: () => import('./floating-text-overlay'),
  database: () => import('./database'),
}

const role = location.search.slice(1)
const root = document.getElementById('root')!
// Makes the titles of windows differ by a number of invisible characters. KDE numbers windows with the same title, also hidden ones, so that
// a member would read "GlimmerFenn <2>". It ignores other invisible characters, such as a space without width.
document.title += '\u034f'.repeat(1 + Object.keys(windowPrograms).indexOf(role))
showLoader()
rememberEnter()
const firstFrame = waitForFirstFrame()
// Loads the window's code while the page still connects to its Node process. Errors are ignored here: they occur again when the window
// starts, which reports them.
void firstFrame
  .then(() => import('./start-window'))
  .then(() => windowPrograms[role]?.())
  .catch(() => {})
void startPage({
  /** A program that does nothing. The window only runs code that is passed to `Window.evaluate`. */
  blank: async () => {},
  ...Object.fromEntries(Object.entries(windowPrograms).map(([name, load]) => [name, () => firstFrame.then(() => loadWindow(load))])),
})

/**
 * Waits until the page has drawn the content that it already has. The window's code would delay that. Doesn't wait for long, as a hidden
 * page isn't drawn.
 */
async function waitForFirstFrame() {
  if (!root.hasChildNodes()) return
  await new Promise((resolve) => {
    new PerformanceObserver(resolve).observe({ type: 'paint', buffered: true })
    setTimeout(resolve, 100)
  })
}

/** Remembers that the member has sent the filled form of the first frame with Enter. The window's program sends it once it has loaded. */
function rememberEnter() {
  if (!root.hasChildNodes()) return
  root.addEventListener('keydown', ({ key }) => {
    if (key === 'Enter' && [...root.querySelectorAll('input')].every(({ value }) => value)) root.dataset.isSent = 'true'
  })
}

/**
 * Shows a rotating circle in windows that become visible before they have content. The login window and the main window don't need it, as
 * they often load within 100 ms.
 */
function showLoader() {
  const delay = { finalizeInstall: 0, login: 100, main: 100 }[role]
  if (delay === undefined) return
  setTimeout(() => {
    const loader = document.getElementById('loader-container')
    if (loader && !root.hasChildNodes()) loader.style.display = 'flex'
  }, delay)
}
