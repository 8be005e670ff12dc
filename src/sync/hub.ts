import { makeObservable, observable, runInAction } from 'mobx'
import type { SignalREndpoint } from '../api/endpoints/signalr'
import { type ApiBaseUrlProvider, WebSlot, webSlotOfApiUrl } from '../api/hosts'
import { type Clock, systemClock } from '../core/clock'
import type { TaggedLogger } from '../core/logging/tagged-logger'
import { SimpleEmitter } from '../core/simple-emitter'

export enum HubStatus {
  Connected = 0,
  Disconnected = 1,
  Connecting = 2,
}

/**
 * A message that the web service sends unasked. `name` is one of `WebMessageName` or "RequestAppLogUpload"; what `params` contains depends
 * on it.
 */
export interface HubMessage {
  name: string
  params?: unknown
  owner?: string
  version?: number
  /** When the message was created, and when it was sent, as ISO text. */
  created?: string
  sent?: string
  environmentName?: string
}

/** The methods and events that are used here of a WebSocket. Those of browsers and of the package "ws" both have them. */
export interface Socket {
  onopen: ((event: any) => void) | null
  onmessage: ((event: any) => void) | null
  onerror: ((event: any) => void) | null
  onclose: ((event: any) => void) | null
  send(text: string): void
  close(): void
}

/** Milliseconds between two pings. */
const pingPause = 15_000
/**
 * Milliseconds without a message after which the connection to the web service counts as lost, for example because the computer slept. The
 * service sends something every 15 seconds.
 */
const silenceLimit = 2 * pingPause
const retryPauses = { first: 1000, last: 60_000 }

/**
 * Receives messages that the web service sends unasked, for example after a change on another computer. If the connection is lost, it's
 * opened again.
 */
export class WebMessageBus {
  status = HubStatus.Disconnected
  readonly #messages = new SimpleEmitter<HubMessage>()
  #retryPause = retryPauses.first
  #endWaiting = () => {}

  constructor(
    private readonly endpoint: Pick<SignalREndpoint, 'negotiate'>,
    private readonly base: Pick<ApiBaseUrlProvider, 'get'>,
    private readonly log: TaggedLogger,
    private readonly open: (url: string) => Socket,
    private readonly clock: Clock = systemClock,
  ) {
    makeObservable(this, { status: observable })
  }

  /** Name of the web service's server that this computer uses, such as "prod01". */
  get environmentName(): string {
    return environmentOf(webSlotOfApiUrl(this.base.get()))
  }

  /** Calls `handler` for each message of the web service. Connects to it if necessary. Returns a function that ends the subscription. */
  subscribeToAllMessages(handler: (message: HubMessage) => void): () => void {
    const unsubscribe = this.#messages.subscribe(handler)
    void this.start()
    return unsubscribe
  }

  /** Connects to the web service. Never throws: if that fails, it's tried again later. */
  async start(): Promise<void> {
    if (this.status !== HubStatus.Disconnected) return
    this.#endWaiting()
    this.#setStatus(HubStatus.Connecting)
    try {
      const { url, accessToken } = await this.endpoint.negotiate()
      const address = new URL(url.replace(/^http/, 'ws'))
      address.searchParams.set('access_token', accessToken)
      this.#listen(this.open(address.href))
    } catch (error) {
      this.log.log('The hub could not be reached', error)
      this.#retryLater()
    }
  }

  #listen(socket: Socket) {
    const send = (message: object) => socket.send(JSON.stringify(message) + endOfMessage)
    let endPing = () => {}
    let endSilence = () => {}
    const over = () => {
      endPing()
      endSilence()
      socket.onclose = socket.onmessage = null
      socket.close()
      this.#retryLater()
    }
    const ping = () => {
      endPing = this.clock.after(pingPause, ping)
      send({ type: Kind.Ping })
    }
    const heard = () => {
      endSilence()
      endSilence = this.clock.after(silenceLimit, over)
    }
    heard()
    socket.onopen = () => send({ protocol: 'json', version: 1 })
    socket.onerror = ({ message }) => this.log.log('The connection to the hub failed', message)
    socket.onclose = over
    socket.onmessage = ({ data }) => {
      heard()
      for (const message of this.#messagesIn(String(data))) {
        if (message.type === Kind.Invocation) this.#take(message)
        else if (message.error || message.type === Kind.Close) this.log.log('The hub ends the connection', message.error)
        else if (message.type === undefined) {
          this.#retryPause = retryPauses.first
          this.#setStatus(HubStatus.Connected)
          ping()
        }
      }
    }
  }

  #messagesIn(frame: string): any[] {
    try {
      return frame
        .split(endOfMessage)
        .filter(Boolean)
        .map((text) => JSON.parse(text))
    } catch (error) {
      this.log.log('The hub sent something else than messages', error)
      return []
    }
  }

  #take({ target, arguments: [message] = [] }: { target: string; arguments?: HubMessage[] }) {
    const { environmentName } = this
    if (target !== `receive-${environmentName}` && target !== `test-${environmentName}`) return
    if (message?.name) this.#messages.emit(message)
    else this.log.log('A message of the hub has no name', message)
  }

  #retryLater() {
    this.#setStatus(HubStatus.Disconnected)
    this.#endWaiting = this.clock.after(this.#retryPause, () => void this.start())
    this.#retryPause = Math.min(2 * this.#retryPause, retryPauses.last)
  }

  #setStatus(status: HubStatus) {
    runInAction(() => {
      this.status = status
    })
  }
}

/** Character after each message of the web service, as several may arrive together. */
const endOfMessage = '\u001e'

enum Kind {
  Invocation = 1,
  Ping = 6,
  Close = 7,
}

function environmentOf(slot: WebSlot): string {
  const number = (offset: number) => String(slot - offset).padStart(2, '0')
  if (slot === WebSlot.Local) return 'localdev'
  return slot > 100 ? `dev${number(100)}` : slot > 0 ? `beta${number(0)}` : 'prod01'
}
