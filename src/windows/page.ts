import { startPage } from '../platform/page'

void startPage({
  /** Empty, for code given to `Window.evaluate`. */
  blank: async () => {},
  login: () => import('./login'),
})
