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
showLoader()
const isDrawn = firstFrame()
// Loads the window's code while the page still connects to its Node process. Errors are ignored here: they occur again when the window
// starts, which reports them.
void isDrawn
  .then(() => import('./start-window'))
  .then(() => windowPrograms[role]?.())
  .catch(() => {})
void startPage({
  /** A program that does nothing. The window only runs code that is passed to `Window.evaluate`. */
  blank: async () => {},
  ...Object.fromEntries(Object.entries(windowPrograms).map(([name, load]) => [name, () => isDrawn.then(() => loadWindow(load))])),
})

/**
 * Waits until the page has drawn the content that it already has. The window's code would delay that. Doesn't wait for long, as a hidden
 * page isn't drawn.
 */
async function firstFrame() {
  const root = document.getElementById('root')
  if (!root?.hasChildNodes()) return
  // Remembers that the member has sent the filled form with Enter. The window's program does it once it has loaded.
  root.addEventListener('keydown', ({ key }) => {
    if (key === 'Enter' && [...root.querySelectorAll('input')].every(({ value }) => value)) root.dataset.isSent = 'true'
  })
  await new Promise((resolve) => {
    new PerformanceObserver(resolve).observe({ type: 'paint', buffered: true })
    setTimeout(resolve, 100)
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
    if (loader && !document.getElementById('root')?.hasChildNodes()) loader.style.display = 'flex'
  }, delay)
}
