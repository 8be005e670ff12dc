import { EventEmitter } from 'node:events'
import type { Protocol } from 'devtools-protocol'
import type { Session } from './chromium'
import type { ShownPage } from './shown-pages'

export interface SiteOptions {
  /** Whether links in the window may lead to this address. */
  shows(address: string): boolean
  /** Whether a page may be shown although its certificate is invalid, for example on a developer's own server. */
  trusts(address: string): boolean
}

/** A web page, or a frame in one, that can exchange messages with the main process. */
export interface Speaker {
  /** Where the page comes from, such as "https://web.example". It's "://" for a page without an address. */
  readonly origin: string
  /** True for the page itself, false for a frame in it. */
  readonly isTop: boolean
  /** Calls `glimmerFennTold(text)` in the page. Does nothing if the page has gone. */
  tell(text: string): void
}

export interface SiteEvents {
  /**
   * Emitted when a script of the application in the page has called `post(value)`. `from` is `undefined` if the page has gone meanwhile.
   */
  message: [value: unknown, from: Speaker | undefined]
  /** Emitted when a page or a frame has gone, with all scripts in it. */
  gone: [speaker: Speaker]
  /** The window shows another page. */
  arrived: [address: string]
  failed: [address: string, error: string]
  /** Emitted when the page has tried to go to an address that isn't allowed. It was stopped. */
  left: [address: string]
}

/** Watches a window that only shows pages from other sites: receives their messages, and decides which links they may follow. */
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

  /** Called for each web page that the window requests. Returns false if the request has to be handled elsewhere. */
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
      // Uses the unique id of the page's scripts. The plain `id` may be given to the scripts of the next page, which would then get the
      // message.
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
      // The page couldn't be loaded, and the browser shows an error page in its place.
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
