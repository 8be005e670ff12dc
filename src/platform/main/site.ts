import { EventEmitter } from 'node:events'
import type { Protocol } from 'devtools-protocol'
import type { Session } from './chromium'
import type { ShownPage } from './shown-pages'

export interface SiteOptions {
  /** Whether the window may go to this address. */
  shows(address: string): boolean
  /** Whether a page may be shown although its certificate is invalid. */
  trusts(address: string): boolean
}

/** A document that can send and receive messages. */
export interface Speaker {
  /** Origin of the document, such as "https://web.example". It's "://" for a page without one. */
  readonly origin: string
  /** Whether the document is the page itself, not a frame in it. */
  readonly isTop: boolean
  /** Calls `glimmerFennTold(text)` in the document. Does nothing once the document has gone. */
  tell(text: string): void
}

export interface SiteEvents {
  /** A start script has called `post(value)`. `from` is `undefined` if the document has gone meanwhile. */
  message: [value: unknown, from: Speaker | undefined]
  /** A document and all scripts in it have gone. */
  gone: [speaker: Speaker]
  /** The window shows another page. */
  arrived: [address: string]
  failed: [address: string, error: string]
  /** The page tried to go to this address and was stopped. */
  left: [address: string]
}

/** Watches a window that only shows pages from other sites: receives messages of their documents and checks where links lead. */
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

  /** Called by the window for each request for a page. Returns false if the request isn't for the page of this site. */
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
      // The `id` of a context is used again when the page gets a new process. With the unique id, no answer reaches the next document.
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
      // The page couldn't be loaded, and the browser shows its own error page.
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
