import type { Document } from '../../platform/main/ipc'
import { type Clock, systemClock } from '../clock'
import { DisposerBag } from '../disposer-bag'
import type { Message, MessageType, Reply } from './message-type'
import { isPackage, type MessageBusPackage, messageIn } from './package'

/** `reply` is there when the publisher waits. The first answer counts, whoever gives it. */
export type Handler<T extends MessageType> = (message: Message<T>, reply?: (answer: Reply<T>) => void) => void

export interface Wait {
  /** In seconds; 15 when absent or 0. */
  timeout?: number
  /** The text of the error when no answer comes in time. */
  debugName?: string
}

export class MessageBusWaitTimeoutError extends Error {
  override name = 'MessageBusWaitTimeoutError'
}

/** A message that is about to be delivered. */
export interface BusDelivery {
  readonly message: Message
  /** Absent for a message that this process published. */
  readonly sender?: Document
  /** Is the sender still what its window shows? Always true for this process's own messages. */
  isSenderCurrent(): boolean
  /** Only the first call does anything. */
  deliver(): void
}

/** True lets the delivery go on. Who answers false may keep it and deliver later. */
export type Interceptor = (delivery: BusDelivery) => boolean

/** What a process knows of a message while it delivers it. */
export interface Letter {
  channel: string
  message: Message
  returnChannel?: string
  deadline?: number
  /** What it came in, when another process published it. */
  arrivedIn?: MessageBusPackage
  sender?: Document
}

/**
 * Brings each message to all who subscribed to its type. By itself it serves one process, which is what most tests
 * want; the main process and the documents have one each that joins them.
 */
export class MessageBus {
  readonly #handlers = new Map<string, Set<Handler<any>>>()
  readonly #interceptors = new Set<Interceptor>()

  constructor(protected readonly clock: Clock = systemClock) {}

  /** Answers a function that ends the subscription. */
  subscribe<T extends MessageType>(type: T, handler: Handler<T>): () => void {
    return this.#listen(type, handler)
  }

  unsubscribe<T extends MessageType>(type: T, handler: Handler<T>) {
    this.#forget(type, handler)
  }

  /**
   * This process's subscribers have run when it returns; the others hear the message later. A subscriber that throws
   * ends the delivery, and `publish` fails with its error: nobody after it hears the message, here or elsewhere.
   */
  async publish<M extends Message>(message: M, options: { wait: Wait }): Promise<Reply<M['type']>>
  async publish(message: Message): Promise<void>
  async publish(message: Message, options?: { wait: Wait }): Promise<unknown> {
    if (options) return this.#ask(message, options.wait)
    this.dispatch({ channel: message.type, message })
  }

  /** Interceptors are asked in the order in which they came. Answers a function that removes this one. */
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
