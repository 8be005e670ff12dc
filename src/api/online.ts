import { makeObservable, observable, observableRef, runInAction } from 'mobx'
import { BusValueConsumer, type BusValues } from '../core/bus/bus-values'
import type { MessageBus } from '../core/bus/message-bus'
import { type Message, MessageType } from '../core/bus/message-type'
import { DisposerBag } from '../core/disposer-bag'
import type { ApiBaseUrlProvider } from './hosts'
import type { HttpClient } from './http/client'

/** Whether the computer has a network at all. */
export interface DeviceNetwork {
  readonly isConnected: boolean
  onChange(listener: () => void): () => void
}

/** Follows whether the web service can be reached, which the main process's `ServerJudge` decides, and tells it of signs. */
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
  ) {
    makeObservable<this, 'server'>(this, { deviceIsOnline: observable, server: observableRef })
  }

  /** The computer has a network and the web service answers. */
  get isOnline() {
    return this.deviceIsOnline && this.serverIsAvailable
  }

  get serverIsAvailable() {
    return this.server.serverIsAvailable
  }

  /** An administrator wants the application to behave as if the service were away. */
  get serverIsAvailableDebugEnabled() {
    return this.server.serverIsAvailableDebugEnabled
  }

  /** From now on it follows the main process, this process's requests and the network. */
  init() {
    this.http.cutOffWhile(() => this.serverIsAvailableDebugEnabled)
    this.#ends.add(
      new BusValueConsumer('ServerAvailability', this.messageBus).whenValue((server) => runInAction(() => (this.server = server))),
      this.http.addResponseSniffer(({ status, body }) => {
        const absence = absenceIn(status, body)
        // It may be only this request that the service can't deal with. The next one like it would put the application offline again.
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

  /** Has the service asked, and answers what came of it. After a failed request `isOnline` can be trusted again when this completes. */
  async confirmServerIsAvailable(trigger: string): Promise<boolean> {
    const debugName = 'The main process does not know whether the web service is there'
    await this.messageBus.publish({ type: MessageType.ServerReport, trigger }, { wait: { timeout: 30, debugName } }).catch(console.error)
    return this.serverIsAvailable
  }

  /** For all processes. */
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
    // A service on this computer needs no network.
    const isHere = ['localhost', '127.0.0.1', '[::1]'].includes(new URL(this.base.get()).hostname)
    runInAction(() => (this.deviceIsOnline = isHere || this.network.isConnected))
  }
}

/** Some answers say that the service isn't there: of servers before it, and of its host while it's switched off. Names the sign. */
export function absenceIn(status: number, text: unknown): 'sniffer-5xx' | 'sniffer-403-stopped' | undefined {
  if (status >= 502 && status <= 504) return 'sniffer-5xx'
  if (status === 403 && String(text).includes('Error 403 - This web app is stopped.')) return 'sniffer-403-stopped'
  return undefined
}

/** Only pages are told; in other processes it's the requests that find out. */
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
