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
// Loads the code while the page connects. Errors are ignored here: they come again when the window starts, which reports them.
void import('./start-window').then(() => windowPrograms[role]?.()).catch(() => {})
void startPage({
  /** An empty program, for code given to `Window.evaluate`. */
  blank: async () => {},
  ...Object.fromEntries(Object.entries(windowPrograms).map(([name, load]) => [name, () => loadWindow(load)])),
})

/**
 * Shows a spinner in windows that are visible before they have content. Login and main window often load within 100 ms, and don't need it
 * then.
 */
function showLoader() {
  const delay = { finalizeInstall: 0, login: 100, main: 100 }[role]
  if (delay === undefined) return
  setTimeout(() => {
    const loader = document.getElementById('loader-container')
    if (loader) loader.style.display = 'flex'
  }, delay)
}
