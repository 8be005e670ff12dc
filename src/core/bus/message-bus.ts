import type { Document } from '../../platform/main/ipc'
import { type Clock, systemClock } from '../clock'
import { DisposerBag } from '../disposer-bag'
import type { Message, MessageType, Reply } from './message-type'
import { isPackage, type MessageBusPackage, messageIn } from './package'

/**
 * Receives messages of one type. `reply` is undefined unless the publisher waits for an answer. The first answer of all subscribers counts.
 */
export type Handler<T extends MessageType> = (message: Message<T>, reply?: (answer: Reply<T>) => void) => void

export interface Wait {
  /** Seconds to wait for an answer to the message; 15 when it's absent or 0. */
  timeout?: number
  /** The text of the error that is thrown when the message isn't answered in time. */
  debugName?: string
}

export class MessageBusWaitTimeoutError extends Error {
  override name = 'MessageBusWaitTimeoutError'
}

/** A message that is about to be delivered to the subscribers of this process. Interceptors can delay it or hold it back. */
export interface BusDelivery {
  readonly message: Message
  /** The document that sent the message; undefined when this process published it itself. */
  readonly sender?: Document
  /** Tells whether the window still shows the document that sent the message. Always true for messages of this process. */
  isSenderCurrent(): boolean
  /** Delivers the message to the subscribers. Later calls do nothing. */
  deliver(): void
}

/** A function that sees each message before its delivery. It returns false to hold the message back, for example to deliver it later. */
export type Interceptor = (delivery: BusDelivery) => boolean

/** A message while this process delivers it, with everything that the process knows about it. */
export interface Letter {
  channel: string
  message: Message
  returnChannel?: string
  deadline?: number
  /** The package in which another process sent the message; undefined for messages of this process. */
  arrivedIn?: MessageBusPackage
  sender?: Document
}

/**
 * Delivers each message to all subscribers of its type. This class by itself serves a single process, which is enough for most tests;
 * `MainMessageBus` and `DocumentMessageBus` connect the processes.
 */
export class MessageBus {
  readonly #handlers = new Map<string, Set<Handler<any>>>()
  readonly #interceptors = new Set<Interceptor>()

  constructor(protected readonly clock: Clock = systemClock) {}

  /** Calls `handler` with each message of this type. Returns a function that ends these calls. */
  subscribe<T extends MessageType>(type: T, handler: Handler<T>): () => void {
    return this.#listen(type, handler)
  }

  unsubscribe<T extends MessageType>(type: T, handler: Handler<T>) {
    this.#forget(type, handler)
  }

  /**
   * Sends a message. When this returns, the subscribers of this process have run; other processes get the message later. When a subscriber
   * throws, `publish` fails with its error, and no further subscriber gets the message, in any process.
   */
  async publish<M extends Message>(message: M, options: { wait: Wait }): Promise<Reply<M['type']>>
  async publish(message: Message): Promise<void>
  async publish(message: Message, options?: { wait: Wait }): Promise<unknown> {
    if (options) return this.#ask(message, options.wait)
    this.dispatch({ channel: message.type, message })
  }

  /**
   * Calls the interceptor before each delivery of a message, after the interceptors that were added earlier. Returns a function that
   * removes it.
   */
  interceptMessages(interceptor: Interceptor): () => void {
    this.#interceptors.add(interceptor)
    return () => this.#interceptors.delete(interceptor)
  }

  #ask(message: Message, { timeout, debugName }: Wait) {
    const milliseconds = (timeout || 15) * 1000
    const returnChannel = `${message.type}-${Math.floor(Math.random() * Number.MAX_SAFE_INTEGER).toString(36)}`
    const waiting = new DisposerBag()
    return new Promise<Message>((resolve, reject) => {
      waiting.add(
        this.#listen(returnChannel, resolve),
        this.clock.after(milliseconds, () => reject(new MessageBusWaitTimeoutError(debugName))),
      )
      this.dispatch({ channel: message.type, message, returnChannel, deadline: this.clock.now() + milliseconds })
    }).finally(() => waiting.dispose())
  }

  protected receive(arrivedIn: unknown, sender?: Document) {
    if (!isPackage(arrivedIn)) return
    const { channel, returnChannel, deadline } = arrivedIn
    this.dispatch({ channel, message: messageIn(arrivedIn), returnChannel, deadline, arrivedIn, sender })
  }

  protected dispatch(letter: Letter) {
    let delivered = false
    const delivery: BusDelivery = {
      message: letter.message,
      sender: letter.sender,
      isSenderCurrent: () => !letter.sender || this.accepts(letter.sender),
      deliver: () => {
        if (delivered) return
        delivered = true
        this.deliver(letter)
      },
    }
    if ([...this.#interceptors].every((interceptor) => interceptor(delivery))) delivery.deliver()
  }

  protected deliver({ channel, message, returnChannel }: Letter) {
    const reply = returnChannel === undefined ? undefined : (answer: Message) => this.answer(returnChannel, answer)
    const handlers = this.#handlers.get(channel)
    for (const handler of [...(handlers ?? [])]) if (handlers?.has(handler)) handler(message, reply)
  }

  protected answer(returnChannel: string, answer: Message) {
    this.dispatch({ channel: returnChannel, message: answer })
  }

  protected accepts(_sender: Document) {
    return true
  }

  #listen(channel: string, handler: Handler<any>) {
    const handlers = this.#handlers.get(channel) ?? new Set()
    this.#handlers.set(channel, handlers.add(handler))
    return () => this.#forget(channel, handler)
  }

  #forget(channel: string, handler: Handler<any>) {
    const handlers = this.#handlers.get(channel)
    handlers?.delete(handler)
    if (!handlers?.size) this.#handlers.delete(channel)
  }
}
