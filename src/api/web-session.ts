import { makeObservable, observableRef, runInAction } from 'mobx'
import type { MessageBus } from '../core/bus/message-bus'
import { MessageType } from '../core/bus/message-type'
import { type Clock, systemClock } from '../core/clock'
import { type PageAnswer, pageRequestChannel } from '../core/hosted-page'
import type { TaggedLogger } from '../core/logging/tagged-logger'
import { type Machine, machine } from '../platform/machine'
import type { CredentialService } from './credentials'

/** Sends requests to the web application through the page of it that the main window shows, because that page is signed in. */
export class WebSession {
  constructor(private readonly main: Pick<Machine, 'invoke'> = machine) {}

  /** Sends a GET request to the web application. `path` is like "api/member-health/summary". Fails while the embedded page isn't loaded. */
  async get<Data>(path: string): Promise<Data> {
    const answer: PageAnswer<{ status: number; body: string }> = await this.main.invoke(pageRequestChannel, {
      type: 'fetch-in-view',
      path: `/app/${path}`,
    })
    if (!answer.success) throw new Error(`The page could not ask for ${path}: ${answer.error}`)
    if (answer.status !== 200) throw new Error(`${path} was answered with the status ${answer.status}`)
    return JSON.parse(answer.body)
  }
}

/** Milliseconds after which the list of released health pages is fetched again. */
const lifetime = 60_000

/** The names of the health pages that the web service has released for the member. Observable. */
export class HealthLaunchedSurfacesStore {
  private known: { memberId: number | null; surfaces: readonly string[] } = { memberId: null, surfaces: [] }
  #askedFor: number | null = null
  #askedAt = Number.NEGATIVE_INFINITY

  constructor(
    private readonly session: Pick<WebSession, 'get'>,
    private readonly credentials: Pick<CredentialService, 'memberId'>,
    private readonly messageBus: MessageBus,
    private readonly log: TaggedLogger,
    private readonly clock: Clock = systemClock,
  ) {
    makeObservable<this, 'known'>(this, { known: observableRef })
  }

  /** Fetches the list of health pages as soon as the embedded page is loaded, some seconds after the sign-in. */
  init() {
    this.messageBus.subscribe(MessageType.WebViewMessage, ({ data }) => {
      const { memberId } = this.credentials
      if (data.msg === 'ready-to-display' && data.ready && memberId !== null) void this.#refresh(memberId)
    })
    this.current()
  }

  /** Returns the last known list of the signed-in member's health pages. When it's outdated, a new one is fetched in the background. */
  current(): readonly string[] {
    const { memberId } = this.credentials
    const { known } = this
    const isFresh = memberId === this.#askedFor && this.clock.now() - this.#askedAt <= lifetime
    if (memberId !== null && !isFresh) void this.#refresh(memberId)
    return known.memberId === memberId ? known.surfaces : []
  }

  async #refresh(memberId: number) {
    this.#askedFor = memberId
    this.#askedAt = this.clock.now()
    try {
      const surfaces = await this.session.get<string[]>('api/member-health/launch-surfaces')
      // Ignore the answer if another member has signed in meanwhile.
      if (memberId === this.#askedFor) runInAction(() => (this.known = { memberId, surfaces }))
    } catch (error) {
      this.log.log('The launched health surfaces could not be read', error)
    }
  }
}
