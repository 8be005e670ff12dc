import { startPage } from '../platform/page'
import { startWindow } from './start-window'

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

/** Members see these two windows before there's anything in them. */
function showLoader() {
  if (!['login', 'main'].includes(location.search.slice(1))) return
  setTimeout(() => {
    const loader = document.getElementById('loader-container')
    if (loader) loader.style.display = 'flex'
  }, 100)
}
