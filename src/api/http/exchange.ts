import { type Clock, systemClock } from '../../core/clock'
import { SimpleEmitter } from '../../core/simple-emitter'
import { machine } from '../../platform/machine'
import { type CancellationToken, CancellationTokenSource, orCancelled } from './cancellation'
import { correctClock } from './clock'
import type { HttpAnswer, HttpRequest, HttpTransport } from './transport'

/** For this many milliseconds, equal GET requests share one response. */
const sharedFor = 1000
/** For this many milliseconds, a response is cached for callers that accept an older one. */
const cachedFor = 120_000
const maxKept = 100

interface Get {
  readonly startedAt: number
  /**
   * How many requests that change data had been sent before this GET request. If more have been sent since, its response may be outdated.
   */
  readonly changes: number
  readonly answer: Promise<HttpAnswer>
  readonly stop: CancellationTokenSource
  waiting: number
}

/** Sends all requests of a process to the web service, and caches responses. */
export class HttpExchange {
  readonly onRequest = new SimpleEmitter<HttpRequest>()
  readonly onAnswer = new SimpleEmitter<HttpAnswer>()
  readonly onNoAnswer = new SimpleEmitter<unknown>()
  /** As long as this function returns true, every request fails without being sent. */
  isCutOff = () => false
  /**
   * Recent GET requests with their responses. The keys are whole requests, including the credentials, so that no member gets another
   * member's data.
   */
  readonly #gets = new Map<string, Get>()
  #changes = 0

  constructor(
    private readonly transport: HttpTransport = machine.http,
    private readonly clock: Clock = systemClock,
  ) {}

  async send(request: HttpRequest, token?: CancellationToken): Promise<HttpAnswer> {
    token?.throwIfAborted()
    const id = crypto.randomUUID()
    const asked = Date.now()
    this.onRequest.emit(request)
    try {
      if (this.isCutOff()) throw new Error('The web service is to seem away')
      const answer = await orCancelled(this.transport.send(id, request), token, () => this.transport.cancel(id))
      correctClock(answer.headers.date, asked, Date.now())
      this.onAnswer.emit(answer)
      return answer
    } catch (error) {
      if (!token?.aborted) this.onNoAnswer.emit(error)
      throw error
    } finally {
      if (request.method !== 'GET' && request.method !== 'HEAD') this.#changes++
    }
  }

  /** Sends a GET request, or returns the response to an equal one: of the last second or, with `cache`, of the last two minutes. */
  async get(request: HttpRequest, token?: CancellationToken, { cache = false, forceUpdate = false } = {}): Promise<HttpAnswer> {
    token?.throwIfAborted()
    const key = JSON.stringify(request)
    const known = forceUpdate ? undefined : this.#gets.get(key)
    const get = known && this.#serves(known, cache) ? known : this.#start(key, request, cache)
    get.waiting++
    // Cancelling one caller doesn't affect others that wait for the same response. The request ends only when the last of them is
    // cancelled.
    return orCancelled(get.answer, token, () => {
      if (--get.waiting > 0) return
      this.#drop(key, get)
      get.stop.cancel()
    })
  }

  forgetAnswers() {
    this.#gets.clear()
  }

  #serves({ startedAt, changes }: Get, cache: boolean) {
    const age = this.clock.now() - startedAt
    // Unless the caller accepts older responses, a response is outdated once a later request has changed data.
    return cache ? age <= cachedFor : age <= sharedFor && changes === this.#changes
  }

  #start(key: string, request: HttpRequest, cache: boolean): Get {
    const stop = new CancellationTokenSource()
    const answer = this.send(request, stop.token)
    const get: Get = { startedAt: this.clock.now(), changes: this.#changes, answer, stop, waiting: 0 }
    this.#gets.delete(key)
    this.#gets.set(key, get)
    const [oldest] = this.#gets
    if (oldest && this.#gets.size > maxKept) this.#gets.delete(oldest[0])
    const drop = () => this.#drop(key, get)
    this.clock.after(cache ? cachedFor : sharedFor, drop)
    answer.then(({ status }) => status >= 300 && drop(), drop)
    return get
  }

  #drop(key: string, get: Get) {
    if (this.#gets.get(key) === get) this.#gets.delete(key)
  }
}
