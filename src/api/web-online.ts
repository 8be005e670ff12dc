import { computed, makeObservable, observable, reaction, runInAction } from 'mobx'
import type { MessageBus } from '../core/bus/message-bus'
import { MessageType } from '../core/bus/message-type'
import { type Clock, systemClock } from '../core/clock'
import type { OnlineService } from './online'
import type { PingService } from './web-ping'

/** After so many milliseconds a computer that wakes up has its network back. */
const networkReturn = 2500

/** Follows whether the web application's pages can be shown. It believes so until they miss an answer, and then asks until they are back. */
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
    // The pages come back with the service, so nobody waits for the next question.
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

  /** Asks now, and goes on asking in the background when the pages aren't there. */
  async refresh(): Promise<boolean> {
    const isThere = await this.checkStatus(3)
    if (!isThere) void this.#reconnect()
    return isThere
  }

  /** Whoever asks meanwhile gets the same answer. */
  checkStatus(retries: number): Promise<boolean> {
    this.#check ??= this.#ask(retries).finally(() => (this.#check = undefined))
    return this.#check
  }

  /** An administrator wants to see what members see offline. */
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
      // A second one proves enough, and a third would take as long again.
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

  /** `#endPause` ends it early. */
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
