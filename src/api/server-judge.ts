import { BusValueProducer, type BusValues } from '../core/bus/bus-values'
import type { MessageBus } from '../core/bus/message-bus'
import { MessageType } from '../core/bus/message-type'
import { type Clock, systemClock } from '../core/clock'
import { DisposerBag } from '../core/disposer-bag'
import { trackedAction } from '../core/tracked-action'
import type { HttpClient } from './http/client'
import { absenceIn } from './online'

/**
 * Milliseconds that a ping (a short test request) waits for the web service's answer. That's enough for a network that loses packets:
 * there, the system tries to connect again after 1, 3, 7 and 15 seconds.
 */
const patience = 20_000
/** For this many milliseconds, all questions whether the web service can be reached share one test request. */
const sharedFor = 1000

/**
 * Decides for all processes whether the web service can be reached; their `OnlineService` follows it. The service counts as online until a
 * request gets no answer. Then this class sends a ping. Any answer to any request proves that the service is online, unless the answer
 * itself says that it isn't.
 */
export class ServerJudge {
  readonly #ends = new DisposerBag()
  readonly #told: BusValueProducer<'ServerAvailability'>
  #state: BusValues['ServerAvailability'] = { serverIsAvailable: true, serverIsAvailableDebugEnabled: false, isInQuestion: false }
  #changedAt: number
  #answers = 0
  /** The running check whether the web service can be reached; undefined once the result is known. */
  #question?: { askedAt: number; readonly settled: Promise<void>; settle(): void }
  #failures = 0
  /**
   * True when the last ping was answered with an error which says that the service is offline. Then only a successful ping counts as proof
   * that it's back, because parts of the service may still answer.
   */
  #isRefused = false
  #endPause = () => {}

  constructor(
    private readonly http: Pick<HttpClient, 'get'>,
    private readonly messageBus: MessageBus,
    private readonly clock: Clock = systemClock,
  ) {
    this.#changedAt = clock.now()
    this.#told = new BusValueProducer('ServerAvailability', messageBus)
  }

  init() {
    const { messageBus } = this
    this.#ends.add(
      messageBus.subscribe(MessageType.AppActivated, () => void this.#ask('app-activated')),
      messageBus.subscribe(MessageType.PowerMonitor, ({ event }) => event === 'resume' && void this.#ask('resume')),
      messageBus.subscribe(MessageType.ServerReport, async ({ trigger, serverIsAvailable, serverIsAvailableDebugEnabled }, reply) => {
        if (serverIsAvailableDebugEnabled !== undefined) this.#pretendAbsence(serverIsAvailableDebugEnabled)
        else if (serverIsAvailable !== undefined) this.#isRefused || this.#take(serverIsAvailable, trigger)
        else await this.#ask(trigger)
        reply?.({ type: MessageType.Simple, message: this.#state.serverIsAvailable ? 'success' : 'error' })
      }),
      // End an administrator's simulated outage at sign-out: otherwise no member could sign in again, and only administrators can end it.
      messageBus.subscribe(MessageType.RequestLogout, () => this.#state.serverIsAvailableDebugEnabled && this.#pretendAbsence(false)),
      () => this.#endPause(),
    )
    this.#told.produce(this.#state)
  }

  dispose() {
    this.#ends.dispose()
  }

  #pretendAbsence(serverIsAvailableDebugEnabled: boolean) {
    this.#decide({ serverIsAvailable: !serverIsAvailableDebugEnabled, serverIsAvailableDebugEnabled }, 'debug')
  }

  async #ask(trigger: string) {
    if (this.#state.serverIsAvailableDebugEnabled) return
    const now = this.clock.now()
    const question = (this.#question ??= this.#raiseQuestion())
    // If the last ping was sent more than a second ago, send another: it may be stuck although the network works again.
    if (now - question.askedAt > sharedFor) {
      question.askedAt = now
      void this.#ping(trigger)
      this.#planPing(4000)
    }
    await question.settled
  }

  #raiseQuestion() {
    let settle = () => {}
    const settled = new Promise<void>((resolve) => (settle = resolve))
    this.#tell({ isInQuestion: true })
    return { askedAt: Number.NEGATIVE_INFINITY, settled, settle }
  }

  async #ping(trigger: string) {
    const answersBefore = this.#answers
    const answer = await this.http.get('v1/ping', { uncached: true, timeout: patience, validateStatus: null }).catch(() => undefined)
    this.#isRefused = answer !== undefined && absenceIn(answer.status, answer.data) !== undefined
    if (answer) return this.#take(!this.#isRefused, trigger)
    // The ping got no answer. But if another request was answered since the ping was sent, the web service is online.
    if (this.#answers > answersBefore) return
    this.#failures++
    this.#take(false, trigger)
  }

  #take(serverIsAvailable: boolean, trigger: string) {
    if (this.#state.serverIsAvailableDebugEnabled) return
    if (serverIsAvailable) this.#answers++
    this.#decide({ serverIsAvailable }, trigger)
  }

  #decide(verdict: Partial<BusValues['ServerAvailability']>, trigger: string) {
    const before = this.#state
    const question = this.#question
    this.#question = undefined
    this.#tell({ ...verdict, isInQuestion: false })
    question?.settle()
    const { serverIsAvailable, serverIsAvailableDebugEnabled } = this.#state
    if (serverIsAvailable !== before.serverIsAvailable) {
      const now = this.clock.now()
      const timeInPreviousStateMs = now - this.#changedAt
      this.#changedAt = now
      this.#failures = 0
      const value = { serverIsAvailable, serverIsAvailableDebugEnabled, trigger, timeInPreviousStateMs }
      void this.messageBus.publish(trackedAction('ServerIsAvailableChanged', value))
    }
    if (serverIsAvailable || serverIsAvailableDebugEnabled) this.#endPause()
    else this.#planPing()
  }

  #planPing(more = 0) {
    this.#endPause()
    if (!this.#ends.isDisposed) this.#endPause = this.clock.after(pauseAfter(this.#failures) + more, () => void this.#ask('ping'))
  }

  /** Tells all processes whether the web service can be reached, if that has changed. */
  #tell(news: Partial<BusValues['ServerAvailability']>) {
    const isNew = Object.entries(news).some(([name, value]) => this.#state[name as keyof typeof news] !== value)
    this.#state = { ...this.#state, ...news }
    if (isNew) this.#told.produce(this.#state)
  }
}

/**
 * Returns the milliseconds until the next ping of an unreachable web service. The pause grows with each failure, so that not all
 * applications send requests at once after a long outage.
 */
const pauseAfter = (failures: number) => Math.min(15_000, 1000 + (14_000 * failures) / 120)
