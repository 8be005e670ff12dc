import { startPage } from '../platform/page/page'
import { startWindow } from './load-window'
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
// The code loads while the page connects. What fails then fails again when it's started, which tells of it.
void import('./start-window').then(() => windowPrograms[role]?.()).catch(() => {})
void startPage({
  /** Empty, for code given to `Window.evaluate`. */
  blank: async () => {},
  ...Object.fromEntries(Object.entries(windowPrograms).map(([name, load]) => [name, () => startWindow(load)])),
})

/** Members see these windows before there's anything in them. Two of them often load faster than anybody could read a spinner. */
function showLoader() {
  const delay = { finalizeInstall: 0, login: 100, main: 100 }[role]
  if (delay === undefined) return
  setTimeout(() => {
    const loader = document.getElementById('loader-container')
    if (loader) loader.style.display = 'flex'
  }, delay)
}
