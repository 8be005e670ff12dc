import { makeObservable, observableRef, runInAction } from 'mobx'
import type { MessageBus } from '../core/bus/message-bus'
import { MessageType } from '../core/bus/message-type'
import { type Clock, systemClock } from '../core/clock'
import { type PageAnswer, pageRequestChannel } from '../core/hosted-page'
import type { TaggedLogger } from '../core/logging/tagged-logger'
import { type Machine, machine } from '../platform/machine'
import type { CredentialService } from './credentials'

/** Asks the web application as its page does that the main window shows, for what only a signed-in page gets. */
export class WebSession {
  constructor(private readonly main: Pick<Machine, 'invoke'> = machine) {}

  /** `path` is like "api/member-health/summary". Fails while no page is there. */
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

/** How long a list counts, in milliseconds. */
const lifetime = 60_000

/** Which parts of the health pages the web service has opened to the member. Screens follow it. */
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

  /** The page that can ask is loaded some seconds after the sign-in. */
  init() {
    this.messageBus.subscribe(MessageType.WebViewMessage, ({ data }) => {
      const { memberId } = this.credentials
      if (data.msg === 'ready-to-display' && data.ready && memberId !== null) void this.#refresh(memberId)
    })
    this.current()
  }

  /** What is known of the signed-in member. When that is old, a new list is on its way. */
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
      // Another member may have come meanwhile.
      if (memberId === this.#askedFor) runInAction(() => (this.known = { memberId, surfaces }))
    } catch (error) {
      this.log.log('The launched health surfaces could not be read', error)
    }
  }
}
