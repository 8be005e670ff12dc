import { startPage } from '../platform/page'
import { startWindow } from './load-window'

showLoader()
void startPage({
  /** Empty, for code given to `Window.evaluate`. */
  blank: async () => {},
  login: () => startWindow(() => import('./login')),
  main: () => startWindow(() => import('./main')),
  finalizeInstall: () => startWindow(() => import('./finalize-install')),
  bus: () => startWindow(() => import('./bus')),
  detachedModal: () => startWindow(() => import('./detached-modal')),
  floatingTextOverlay: () => startWindow(() => import('./floating-text-overlay')),
  database: () => startWindow(() => import('./database')),
})

/** Members see these windows before there's anything in them. Two of them often load faster than anybody could read a spinner. */
function showLoader() {
  const delay = { finalizeInstall: 0, login: 100, main: 100 }[location.search.slice(1)]
  if (delay === undefined) return
  setTimeout(() => {
    const loader = document.getElementById('loader-container')
    if (loader) loader.style.display = 'flex'
  }, delay)
}
