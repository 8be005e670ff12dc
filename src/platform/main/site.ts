import { EventEmitter } from 'node:events'
import type { Protocol } from 'devtools-protocol'
import type { Session } from './chromium'
import type { ShownPage } from './shown-pages'

export interface SiteOptions {
  /** Whether a page may take the place of the one before. */
  shows(address: string): boolean
  /** Whether a page counts although its certificate doesn't. */
  trusts(address: string): boolean
}

/** The document that a message came from. */
export interface Speaker {
  /** Like "https://web.example", or "://" where a page has none. */
  readonly origin: string
  /** Not in a frame of the page. */
  readonly isTop: boolean
  /** Calls `glimmerFennTold(text)` there. Nobody hears it once the document has gone. */
  tell(text: string): void
}

export interface SiteEvents {
  /** What a start script has posted; nobody when the document has gone meanwhile. */
  message: [value: unknown, from: Speaker | undefined]
  /** A document has gone with all that ran in it. */
  gone: [speaker: Speaker]
  /** Another page is there. */
  arrived: [address: string]
  failed: [address: string, error: string]
  /** The page wanted to leave for this address, and stays. */
  left: [address: string]
}

/** Follows the pages from elsewhere that fill a whole window: who speaks there, and where they lead. */
export class Site extends EventEmitter<SiteEvents> {
  readonly #options: SiteOptions
  #target: string | undefined
  #error = ''
  readonly #speakers = new Map<number, Speaker>()

  constructor(page: Promise<ShownPage>, options: SiteOptions) {
    super()
    this.#options = options
    page.then((page) => this.#watch(page)).catch(() => {})
  }

  /** For the window, which hears of all requests for pages. False: not this one's. */
  takesRequest(session: Session, request: Protocol.Fetch.RequestPausedEvent): boolean {
    const { requestId, frameId, responseErrorReason, responseStatusCode } = request
    const { url } = request.request
    if (frameId !== this.#target || request.resourceType !== 'Document') return false
    if (responseErrorReason) this.#error = responseErrorReason
    if (responseErrorReason || responseStatusCode || this.#options.shows(url)) session.tell('Fetch.continueRequest', { requestId })
    else {
      session.tell('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
      this.emit('left', url)
    }
    return true
  }

  #watch({ session, target }: ShownPage) {
    this.#target = target
    session.on('Runtime.executionContextCreated', ({ context }) => {
      const { id, origin, uniqueId: uniqueContextId, auxData } = context
      // Numbers begin anew with each process of the page, and an answer mustn't reach the next document.
      const tell = (text: string) =>
        session.tell('Runtime.evaluate', { expression: `glimmerFennTold(${JSON.stringify(text)})`, uniqueContextId })
      if (auxData?.isDefault) this.#speakers.set(id, { origin, isTop: auxData.frameId === target, tell })
    })
    session.on('Runtime.executionContextDestroyed', ({ executionContextId }) => this.#forget(executionContextId))
    session.on('Runtime.executionContextsCleared', () => {
      for (const id of [...this.#speakers.keys()]) this.#forget(id)
    })
    session.on('Runtime.bindingCalled', ({ payload, executionContextId }) =>
      this.emit('message', JSON.parse(payload), this.#speakers.get(executionContextId)),
    )
    session.on('Page.frameNavigated', ({ frame }) => {
      if (frame.parentId) return
      // The browser shows a page of its own then.
      if (frame.unreachableUrl) this.emit('failed', frame.unreachableUrl, this.#error)
      else this.emit('arrived', frame.url)
    })
    session.on('Security.certificateError', ({ eventId, requestURL }) => {
      const action = this.#options.trusts(requestURL) ? 'continue' : 'cancel'
      session.tell('Security.handleCertificateError', { eventId, action })
    })
    session.tell('Security.enable')
    session.tell('Security.setOverrideCertificateErrors', { override: true })
  }

  #forget(id: number) {
    const speaker = this.#speakers.get(id)
    this.#speakers.delete(id)
    if (speaker) this.emit('gone', speaker)
  }
}
