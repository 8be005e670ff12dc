import { browser } from './browser'
import { nextDocument } from './document'
import { answerRequests, openOwnPage, takeRequests } from './page-requests'
import type { ShownPage } from './shown-pages'

/** A page that loads a window's code before the window is created. Its program starts when the page is connected. */
interface PageAhead {
  readonly role: string
  /** Number of the page's document. Undefined until the browser has requested the page. */
  document?: number
  isLoaded: boolean
  /** Gives the page the address of its Node process. */
  connect(address: Promise<string>): void
}

const pages = new WeakMap<ShownPage, PageAhead>()

/** Loads the code for a window of this role in a hidden page that no window uses yet. */
export function loadAhead(page: ShownPage, role: string) {
  const { session } = page
  let connect!: PageAhead['connect']
  const address = new Promise<string>((resolve) => (connect = resolve))
  const ahead: PageAhead = { role, isLoaded: false, connect }
  pages.set(page, ahead)
  const begin = () => {
    ahead.document = nextDocument()
    session.once('Page.loadEventFired', () => (ahead.isLoaded = true))
    return ahead.document
  }
  answerRequests(page, { begin, machineOf: () => address, left() {}, isInView: () => false })
  takeRequests(page)
  // If the page crashes, or loses its requests because the browser's network process does, it can't start any more. Then the window must
  // load it again.
  for (const event of ['Inspector.targetCrashed', 'Network.loadingFailed'] as const) session.once(event, () => pages.delete(page))
  session.tell('Network.enable')
  openOwnPage(page, `${browser.pageOrigin}/?${role}`).catch(() => {}) // The page is gone.
}

/**
 * Returns what the page has loaded in advance, if that is for a window of this role. If the page has only just begun to load or has failed
 * to, nothing is returned, and the window must load it again.
 */
export function takeAhead(page: ShownPage, role: string): Required<PageAhead> | undefined {
  const ahead = pages.get(page)
  pages.delete(page)
  if (ahead) page.session.tell('Network.disable')
  return ahead?.document && ahead.role === role ? (ahead as Required<PageAhead>) : undefined
}
