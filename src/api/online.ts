import { makeObservable, observable, observableRef, runInAction } from 'mobx'
import { BusValueConsumer, type BusValues } from '../core/bus/bus-values'
import type { MessageBus } from '../core/bus/message-bus'
import { type Message, MessageType } from '../core/bus/message-type'
import { DisposerBag } from '../core/disposer-bag'
import { DefaultLogger } from '../core/logging/default-logger'
import type { TaggedLogger } from '../core/logging/tagged-logger'
import type { ApiBaseUrlProvider } from './hosts'
import { type HttpClient, isPage } from './http/client'

/** Tells whether the computer is connected to a network. */
export interface DeviceNetwork {
  readonly isConnected: boolean
  onChange(listener: () => void): () => void
}

/**
 * Tells whether the web service can be reached. The main process's `ServerJudge` decides it. This class tells it when requests of this
 * process succeed or fail.
 */
export class OnlineService {
  deviceIsOnline = true
  private server: BusValues['ServerAvailability'] = {
    serverIsAvailable: true,
    serverIsAvailableDebugEnabled: false,
    isInQuestion: false,
  }
  readonly #ends = new DisposerBag()

  constructor(
    private readonly http: Pick<HttpClient, 'addResponseSniffer' | 'addFailureSniffer' | 'cutOffWhile'>,
    private readonly base: Pick<ApiBaseUrlProvider, 'get'>,
    private readonly messageBus: MessageBus,
    private readonly network = deviceNetwork,
    private readonly log: TaggedLogger = new DefaultLogger('OnlineService'),
  ) {
    makeObservable<this, 'server'>(this, { deviceIsOnline: observable, server: observableRef })
  }

  /** True when the computer has a network and the web service answers. */
  get isOnline() {
    return this.deviceIsOnline && this.serverIsAvailable
  }

  get serverIsAvailable() {
    return this.server.serverIsAvailable
  }

  /** True while an administrator simulates that the web service can't be reached. */
  get serverIsAvailableDebugEnabled() {
    return this.server.serverIsAvailableDebugEnabled
  }

  /** Starts to follow what the main process decides, and to observe this process's requests and the computer's network. */
  init() {
    this.http.cutOffWhile(() => this.serverIsAvailableDebugEnabled)
    this.#ends.add(
      new BusValueConsumer('ServerAvailability', this.messageBus).whenValue((server) => runInAction(() => (this.server = server))),
      this.http.addResponseSniffer(({ status, body }) => {
        const absence = absenceIn(status, body)
        // After a failed request, report only a doubt, not an outage: the service may be online and just fail for this request. Each such
        // failure would otherwise set the application offline.
        if (absence) this.serverIsAvailable && this.#report({ trigger: absence })
        else if (this.server.isInQuestion || !this.serverIsAvailable) this.setServerIsAvailable(true, 'answer')
      }),
      this.http.addFailureSniffer(() => this.serverIsAvailable && this.#report({ trigger: 'no-answer' })),
      this.network.onChange(() => {
        this.#readNetwork()
        this.#report({ trigger: 'network' })
      }),
    )
    this.#readNetwork()
  }

  dispose() {
    this.#ends.dispose()
  }

  /**
   * Has the main process check whether the web service can be reached, and returns the result. Call it after a failed request, before
   * relying on `isOnline`.
   */
  async confirmServerIsAvailable(trigger: string): Promise<boolean> {
    const debugName = 'The main process does not know whether the web service is there'
    const report = this.messageBus.publish({ type: MessageType.ServerReport, trigger }, { wait: { timeout: 30, debugName } })
    await report.catch((error) => this.log.log('confirmServerIsAvailable', error))
    return this.serverIsAvailable
  }

  /** Tells all processes whether the web service can be reached. */
  setServerIsAvailable(serverIsAvailable: boolean, trigger: string) {
    this.#report({ trigger, serverIsAvailable })
  }

  setServerIsAvailableDebug(serverIsAvailableDebugEnabled: boolean) {
    this.#report({ trigger: 'debug', serverIsAvailableDebugEnabled })
  }

  #report(report: Omit<Message<typeof MessageType.ServerReport>, 'type'>) {
    void this.messageBus.publish({ type: MessageType.ServerReport, ...report })
  }

  #readNetwork() {
    // A web service on this computer can be reached without a network.
    const isHere = ['localhost', '127.0.0.1', '[::1]'].includes(new URL(this.base.get()).hostname)
    runInAction(() => (this.deviceIsOnline = isHere || this.network.isConnected))
  }
}

/**
 * Recognises responses which show that the web service can't be reached: errors of servers in front of it, the page of its host while it's
 * switched off, and the page of a network that wants the member to sign in to it first. Returns a name for the kind of response.
 */
export function absenceIn(status: number, text: unknown): 'sniffer-5xx' | 'sniffer-403-stopped' | 'sniffer-page' | undefined {
  if (status >= 502 && status <= 504) return 'sniffer-5xx'
  if (status < 300 && isPage(String(text))) return 'sniffer-page'
  if (status === 403 && String(text).includes('Error 403 - This web app is stopped.')) return 'sniffer-403-stopped'
  return undefined
}

/**
 * Tells whether the computer has a network. Only pages can read it; other processes always count as connected and notice a missing network
 * by failing requests.
 */
const deviceNetwork: DeviceNetwork = {
  get isConnected() {
    return globalThis.navigator?.onLine ?? true
  },
  onChange(listener) {
    const events = ['online', 'offline']
    for (const event of events) globalThis.addEventListener?.(event, listener)
    return () => {
      for (const event of events) globalThis.removeEventListener?.(event, listener)
    }
  },
}
