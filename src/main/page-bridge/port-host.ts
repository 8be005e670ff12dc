import { type Clock, systemClock } from '../../core/clock'
import { describeErrorMessage } from '../../core/logging/errors'
import type { TaggedLogger } from '../../core/logging/tagged-logger'
import { ConflatingBuffer, type Delivery } from './conflating-buffer'
import type { BridgeNamespaceRegistry } from './namespace-registry'

const hostProtocols = [1]

export type ByeReason = 'unsupported' | 'internal' | 'shutdown' | 'navigated'
type ErrorCode = 'unsupported' | 'unknown_method' | 'invalid_payload' | 'internal'

type HostFrame =
  | { t: 'hello'; protocol: number | null; namespaces: string[]; hostVersion: string }
  | { t: 'res'; id: number; ok: true; result: unknown }
  | { t: 'res'; id: number; ok: false; error: { code: ErrorCode; message: string; data?: unknown } }
  | ({ t: 'ev'; id: number } & Delivery)
  | { t: 'bye'; reason: ByeReason }

/** The main process's end of a connection to a web page. */
export interface BridgePort {
  /** Sends a message to the page. Throws when it can't be sent. */
  post(frame: HostFrame): void
  start(receive: (frame: unknown) => void, closed: () => void): void
  close(): void
}

/**
 * Error for a method or channel that has received invalid data from a page. The page is sent the error's message and, if there are any, the
 * details in `data`.
 */
export class GfBridgeInvalidPayloadError extends Error {
  override readonly name = 'GfBridgeInvalidPayloadError'

  constructor(
    message: string,
    readonly data?: unknown,
  ) {
    super(message)
  }
}

interface Subscription {
  channel: string
  buffer: { close(): void }
  stop(): void
}

interface PortHostOptions {
  port: BridgePort
  registry: BridgeNamespaceRegistry
  hostVersion: string
  pageProtocols: readonly number[]
  log: Pick<TaggedLogger, 'log'>
  clock?: Pick<Clock, 'after'>
}

/**
 * Answers the calls and subscriptions of one web page until either side closes the connection. Errors that the page causes are answered or
 * logged, never thrown.
 */
export class BridgePortHost {
  readonly #port: BridgePort
  readonly #registry: BridgeNamespaceRegistry
  readonly #log: Pick<TaggedLogger, 'log'>
  readonly #clock: Pick<Clock, 'after'>
  readonly #subscriptions = new Map<number, Subscription>()
  /** Waiting items of each channel, by the channel's name. All subscriptions to a channel share them. */
  readonly #buffers = new Map<string, ConflatingBuffer>()
  #isClosed = false
  #lastId = 0

  constructor({ port, registry, hostVersion, pageProtocols, log, clock = systemClock }: PortHostOptions) {
    this.#port = port
    this.#registry = registry
    this.#log = log
    this.#clock = clock
    const protocol = hostProtocols.findLast((protocol) => pageProtocols.includes(protocol)) ?? null
    if (!this.#post({ t: 'hello', protocol, namespaces: registry.announce(), hostVersion })) this.#close()
    else if (protocol === null) this.dispose('unsupported')
    else if (!this.#try('Shell could not start a gfBridge port:', () => this.#start())) this.dispose('internal')
  }

  dispose(reason: ByeReason) {
    if (this.#isClosed) return
    this.#post({ t: 'bye', reason })
    this.#close()
  }

  #start() {
    this.#port.start(
      (frame) => this.#receive(frame),
      () => this.#close(),
    )
  }

  #close() {
    if (this.#isClosed) return
    this.#isClosed = true
    const subscriptions = [...this.#subscriptions.values()]
    this.#subscriptions.clear()
    this.#buffers.clear()
    for (const subscription of subscriptions) this.#stop(subscription)
    this.#try('Shell could not close a gfBridge port:', () => this.#port.close())
  }

  #post(frame: HostFrame): boolean {
    return !this.#isClosed && this.#try(`Shell could not post a gfBridge "${frame.t}" frame:`, () => this.#port.post(frame))
  }

  #try(failure: string, work: () => void): boolean {
    try {
      work()
      return true
    } catch (error) {
      this.#log.log(failure, error)
      return false
    }
  }

  #receive(frame: unknown) {
    if (this.#isClosed || typeof frame !== 'object' || !frame) return
    const { t, id, method, channel, payload } = frame as Record<string, unknown>
    if (!Number.isSafeInteger(id) || (id as number) < 1) return
    const number = id as number
    if (t === 'unsub') return this.#unsubscribe(number)
    const name = t === 'req' ? method : t === 'sub' ? channel : undefined
    if (typeof name !== 'string') return
    if (number <= this.#lastId) {
      const rule = 'page ids are monotonic from 1 and never reused.'
      return this.#log.log(`Shell ignored a gfBridge "${t}" frame reusing id ${number}: ${rule}`)
    }
    this.#lastId = number
    if (t === 'req') this.#request(number, name, payload)
    else this.#subscribe(number, name, payload)
  }

  #request(id: number, name: string, payload: unknown) {
    const method = this.#registry.lookupMethod(name)
    if (!method.found) return this.#refuse(id, method.code, 'method', name)
    try {
      const result = method.target(payload) as any
      if (typeof result?.then !== 'function') return this.#answer(id, result)
      result.then(
        (result: unknown) => this.#answer(id, result),
        (error: unknown) => this.#fail(id, error),
      )
    } catch (error) {
      this.#fail(id, error)
    }
  }

  #answer(id: number, result: unknown) {
    if (this.#post({ t: 'res', id, ok: true, result })) return
    const message = 'The gfBridge host produced a result the port could not carry to the page.'
    this.#post({ t: 'res', id, ok: false, error: { code: 'internal', message } })
  }

  #refuse(id: number, code: 'unsupported' | 'unknown_method', kind: 'method' | 'channel', name: string) {
    const message =
      code === 'unsupported'
        ? `The gfBridge host does not serve the namespace of the ${kind} "${name}".`
        : `The gfBridge host serves that namespace but has no ${kind} "${name}".`
    this.#post({ t: 'res', id, ok: false, error: { code, message } })
  }

  #fail(id: number, thrown: unknown) {
    const isInvalid = thrown instanceof GfBridgeInvalidPayloadError
    const error = { code: isInvalid ? 'invalid_payload' : 'internal', message: describeErrorMessage(thrown) } as const
    if (!isInvalid || thrown.data === undefined) this.#post({ t: 'res', id, ok: false, error })
    else if (!this.#post({ t: 'res', id, ok: false, error: { ...error, data: thrown.data } }))
      this.#post({ t: 'res', id, ok: false, error })
  }

  #subscribe(id: number, name: string, payload: unknown) {
    const channel = this.#registry.lookupChannel(name)
    if (!channel.found) return this.#refuse(id, channel.code, 'channel', name)
    const { policy, open } = channel.target
    /** Items for a new subscription, kept back until the page has been told that it has subscribed. */
    let held: Delivery[] | undefined = []
    const deliver = (delivery: Delivery) => void (held ? held.push(delivery) : this.#post({ t: 'ev', id, ...delivery }))
    let buffer: ReturnType<ConflatingBuffer['subscribe']> | undefined
    try {
      const shared = this.#buffers.get(name) ?? new ConflatingBuffer(policy, this.#clock)
      this.#buffers.set(name, shared)
      const own = shared.subscribe(deliver)
      buffer = own
      const failure = `Shell could not buffer an item produced on the gfBridge channel "${name}":`
      const stop = open((item) => void this.#try(failure, () => own.push(item)), payload)
      this.#subscriptions.set(id, { channel: name, buffer: own, stop })
    } catch (error) {
      buffer?.close()
      this.#forgetBuffer(name)
      return this.#fail(id, error)
    }
    if (!this.#post({ t: 'res', id, ok: true, result: null })) return this.#unsubscribe(id)
    const early = held
    held = undefined
    for (const delivery of early) deliver(delivery)
  }

  #unsubscribe(id: number) {
    const subscription = this.#subscriptions.get(id)
    if (!subscription) return
    this.#subscriptions.delete(id)
    this.#forgetBuffer(subscription.channel)
    this.#stop(subscription)
  }

  #forgetBuffer(name: string) {
    if (![...this.#subscriptions.values()].some(({ channel }) => channel === name)) this.#buffers.delete(name)
  }

  #stop({ buffer, stop }: Subscription) {
    this.#try('Shell could not close a gfBridge subscription buffer:', () => buffer.close())
    this.#try('Shell could not stop a gfBridge producer:', stop)
  }
}
