import { computed, makeObservable, observable, reaction, runInAction } from 'mobx'
import type { MessageBus } from '../core/bus/message-bus'
import { MessageType } from '../core/bus/message-type'
import { type Clock, systemClock } from '../core/clock'
import type { OnlineService } from './online'
import type { PingService } from './web-ping'

/** After a computer wakes up, it takes about this many milliseconds until its network works again. */
const networkReturn = 2500

/**
 * Tells whether pages of the web application can be shown. They count as online until a ping (a short test request) fails; then they are
 * checked until they answer again.
 */
export class WebOnlineService {
  private pagesAnswer = true
  private offlineDebug = false
  #check: Promise<boolean> | undefined
  #isReconnecting = false
  #isSuspended = false
  #endPause = () => {}
  #cancelReturn = () => {}

  constructor(
    private readonly pings: Pick<PingService, 'ping'>,
    messageBus: Pick<MessageBus, 'subscribe'>,
    private readonly online: Pick<OnlineService, 'isOnline'>,
    private readonly clock: Clock = systemClock,
  ) {
    makeObservable<this, 'pagesAnswer' | 'offlineDebug'>(this, { pagesAnswer: observable, offlineDebug: observable, isOnline: computed })
    messageBus.subscribe(MessageType.PowerMonitor, ({ event }) => {
      this.#cancelReturn()
      this.#isSuspended = event === 'suspend'
      if (!this.#isSuspended) this.#cancelReturn = clock.after(networkReturn, () => void this.#reconnect())
    })
    // The web application usually comes back together with the web service, so check it without waiting for the next attempt.
    reaction(
      () => online.isOnline,
      (isOnline) => isOnline && !this.pagesAnswer && this.#endPause(),
    )
  }

  get isOnline(): boolean {
    return this.online.isOnline && this.pagesAnswer && !this.offlineDebug
  }

  init() {
    void this.refresh()
  }

  /** Checks now whether the web application answers. If it doesn't, the checks continue in the background. */
  async refresh(): Promise<boolean> {
    const isThere = await this.checkStatus(3)
    if (!isThere) void this.#reconnect()
    return isThere
  }

  /** Checks whether the web application answers. Calls during a check get the same result. */
  checkStatus(retries: number): Promise<boolean> {
    this.#check ??= this.#ask(retries).finally(() => (this.#check = undefined))
    return this.#check
  }

  /** Simulates that the web application can't be reached, so that administrators see what members see offline. */
  setOfflineDebug(isOffline: boolean) {
    runInAction(() => (this.offlineDebug = isOffline))
    if (!isOffline) void this.refresh()
  }

  async #ask(retries: number) {
    const isThere = await this.#isAnswered(retries)
    runInAction(() => (this.pagesAnswer = isThere))
    return isThere
  }

  async #isAnswered(retries: number) {
    for (let attempt = 0; attempt <= retries; attempt++) {
      const result = await this.pings.ping()
      if (result.success) return true
      // A second timeout proves that the web application can't be reached, and another attempt would take just as long.
      if (result.reason === 'timeout' && attempt > 0) return false
      await new Promise<void>((resolve) => this.clock.after(250, resolve))
    }
    return false
  }

  async #reconnect() {
    if (this.#isReconnecting) return
    this.#isReconnecting = true
    for (let pass = 0; !this.#isSuspended && !(await this.checkStatus(1)); pass++) {
      await this.#pause(Math.min(15_000, 1000 + (14_000 * pass) / 120))
    }
    this.#isReconnecting = false
  }

  /** Waits for this time, or until `#endPause` is called. */
  #pause(milliseconds: number) {
    return new Promise<void>((resolve) => {
      const cancel = this.clock.after(milliseconds, resolve)
      this.#endPause = () => {
        cancel()
        resolve()
      }
    })
  }
}
