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
// Loads the window's code while the page still connects to its Node process. Errors are ignored here: they occur again when the window
// starts, which reports them.
void import('./start-window').then(() => windowPrograms[role]?.()).catch(() => {})
void startPage({
  /** A program that does nothing. The window only runs code that is passed to `Window.evaluate`. */
  blank: async () => {},
  ...Object.fromEntries(Object.entries(windowPrograms).map(([name, load]) => [name, () => loadWindow(load)])),
})

/**
 * Shows a rotating circle in windows that become visible before they have content. The login window and the main window don't need it, as
 * they often load within 100 ms.
 */
function showLoader() {
  const delay = { finalizeInstall: 0, login: 100, main: 100 }[role]
  if (delay === undefined) return
  setTimeout(() => {
    const loader = document.getElementById('loader-container')
    if (loader) loader.style.display = 'flex'
  }, delay)
}
