import { makeObservable, observable, runInAction } from 'mobx'
import type { MessageBus } from '../core/bus/message-bus'
import { MessageType } from '../core/bus/message-type'
import { type Clock, systemClock } from '../core/clock'
import { DisposerBag } from '../core/disposer-bag'
import { trackedAction } from '../core/tracked-action'
import type { ApiBaseUrlProvider } from './hosts'
import type { HttpClient } from './http/client'
import type { HttpAnswer } from './http/transport'

/** Whether the computer has a network at all. */
export interface DeviceNetwork {
  readonly isConnected: boolean
  onChange(listener: () => void): () => void
}

const availabilityChanged = 'ServerIsAvailableChanged'

interface Availability {
  serverIsAvailable: boolean
  serverIsAvailableDebugEnabled: boolean
  trigger: string
  timeInPreviousStateMs: number
}

/**
 * Knows whether the web service can be reached. It believes so until a request fails; then it pings the service until that
 * answers again.
 */
export class OnlineService {
  deviceIsOnline = true
  serverIsAvailable = true
  /** An administrator wants the application to behave as if the service were away. */
  serverIsAvailableDebugEnabled = false
  readonly #ends = new DisposerBag()
  #changedAt: number
  #failures = 0
  #ping?: Promise<boolean>
  #endPause = () => {}

  constructor(
    private readonly http: HttpClient,
    private readonly base: Pick<ApiBaseUrlProvider, 'get'>,
    private readonly messageBus: MessageBus,
    private readonly network = deviceNetwork,
    private readonly clock: Clock = systemClock,
  ) {
    this.#changedAt = clock.now()
    makeObservable(this, { deviceIsOnline: observable, serverIsAvailable: observable, serverIsAvailableDebugEnabled: observable })
  }

  /** The computer has a network and the web service answers. */
  get isOnline() {
    return this.deviceIsOnline && this.serverIsAvailable
  }

  /** From now on it follows requests, network and sleep. */
  init() {
    const confirm = (trigger: string) => () => void this.confirmServerIsAvailable(trigger)
    this.#ends.add(
      this.http.addResponseSniffer((answer) => this.#look(answer)),
      this.http.addFailureSniffer(() => this.serverIsAvailable && confirm('no-answer')()),
      this.messageBus.subscribe(MessageType.AppActivated, confirm('app-activated')),
      this.messageBus.subscribe(MessageType.PowerMonitor, ({ event }) => event === 'resume' && confirm('resume')()),
      // Another window found out first. This one may have no requests of its own.
      this.messageBus.subscribe(MessageType.TrackedAction, ({ value: { action, value } }) => {
        const isNews = action === availabilityChanged && (value as Availability).serverIsAvailable !== this.serverIsAvailable
        if (isNews) confirm('other-window')()
      }),
      this.network.onChange(() => {
        this.#readNetwork()
        confirm('network')()
      }),
      () => this.#endPause(),
    )
    this.#readNetwork()
  }

  dispose() {
    this.#ends.dispose()
  }

  /** Pings at once and answers what it found. After a failed request `isOnline` can be trusted again when this completes. */
  async confirmServerIsAvailable(trigger: string): Promise<boolean> {
    if (this.serverIsAvailableDebugEnabled) return false
    this.#ping ??= this.#askService(trigger).finally(() => (this.#ping = undefined))
    return this.#ping
  }

  setServerIsAvailable(isAvailable: boolean, trigger: string) {
    if (isAvailable !== this.serverIsAvailable) {
      const now = this.clock.now()
      const { serverIsAvailableDebugEnabled } = this
      const value: Availability = {
        serverIsAvailable: isAvailable,
        serverIsAvailableDebugEnabled,
        trigger,
        timeInPreviousStateMs: now - this.#changedAt,
      }
      this.#changedAt = now
      this.#failures = 0
      runInAction(() => (this.serverIsAvailable = isAvailable))
      void this.messageBus.publish(trackedAction(availabilityChanged, value))
    }
    this.#planPing()
  }

  setServerIsAvailableDebug(isEnabled: boolean) {
    runInAction(() => (this.serverIsAvailableDebugEnabled = isEnabled))
    this.setServerIsAvailable(!isEnabled, 'debug')
  }

  async #askService(trigger: string) {
    const isAvailable = await this.http.get('v1/ping', { uncached: true, timeout: pingTimeout }).then(
      () => true,
      () => false,
    )
    if (this.serverIsAvailableDebugEnabled) return false
    if (!isAvailable) this.#failures++
    this.setServerIsAvailable(isAvailable, trigger)
    return isAvailable
  }

  #planPing() {
    this.#endPause()
    if (this.serverIsAvailable || this.serverIsAvailableDebugEnabled || this.#ends.isDisposed) return
    this.#endPause = this.clock.after(pauseAfter(this.#failures), () => void this.confirmServerIsAvailable('ping'))
  }

  #look({ status, body }: HttpAnswer) {
    if (status >= 502 && status <= 504) this.setServerIsAvailable(false, 'sniffer-5xx')
    else if (status === 403 && body.includes(stoppedSentence)) this.setServerIsAvailable(false, 'sniffer-403-stopped')
  }

  #readNetwork() {
    // A service on this computer needs no network.
    const isHere = ['localhost', '127.0.0.1', '[::1]'].includes(new URL(this.base.get()).hostname)
    runInAction(() => (this.deviceIsOnline = isHere || this.network.isConnected))
  }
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

const pingTimeout = 5000

/** The host of the web service says so while the service is switched off there. */
const stoppedSentence = 'Error 403 - This web app is stopped.'

/** Between two pings, in milliseconds. In a long outage, all applications would otherwise be at the door at once. */
const pauseAfter = (failures: number) => Math.min(15_000, 1000 + (14_000 * failures) / 120)
