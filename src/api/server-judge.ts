import { BusValueProducer, type BusValues } from '../core/bus/bus-values'
import type { MessageBus } from '../core/bus/message-bus'
import { MessageType } from '../core/bus/message-type'
import { type Clock, systemClock } from '../core/clock'
import { DisposerBag } from '../core/disposer-bag'
import { trackedAction } from '../core/tracked-action'
import type { HttpClient } from './http/client'
import { absenceIn } from './online'

/** How long a question may take. A network that loses packets repeats the first one after 1, 3, 7 and 15 seconds. */
const patience = 20_000
/** Questions that follow each other so closely are one. In milliseconds. */
const sharedFor = 1000

/**
 * Decides for all processes whether the web service is there; their `OnlineService` follows it. It believes so until somebody
 * misses an answer. Then it asks the service, and any answer proves that it's there, whoever gets it to whatever question; unless the
 * service itself says that it isn't.
 */
export class ServerJudge {
  readonly #ends = new DisposerBag()
  readonly #told: BusValueProducer<'ServerAvailability'>
  #state: BusValues['ServerAvailability'] = { serverIsAvailable: true, serverIsAvailableDebugEnabled: false, isInQuestion: false }
  #changedAt: number
  #answers = 0
  /** Until there's a verdict. */
  #question?: { askedAt: number; readonly settled: Promise<void>; settle(): void }
  #failures = 0
  /** The last ping was told that the service isn't there. Only the next can tell that it is: parts of it may answer all the time. */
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
      // Nobody could sign in again, and the switch is for administrators only.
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
    // One that waits longer may be stuck in a network that works again.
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
    // Others may have been answered meanwhile.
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

  /** Only what is new: everybody hears of it. */
  #tell(news: Partial<BusValues['ServerAvailability']>) {
    const isNew = Object.entries(news).some(([name, value]) => this.#state[name as keyof typeof news] !== value)
    this.#state = { ...this.#state, ...news }
    if (isNew) this.#told.produce(this.#state)
  }
}

/** Between two questions, in milliseconds. In a long outage, all applications would otherwise be at the door at once. */
const pauseAfter = (failures: number) => Math.min(15_000, 1000 + (14_000 * failures) / 120)
