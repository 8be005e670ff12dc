import { type Document, type Ipc, isCurrent } from '../../platform/main/ipc'
import type { Clock } from '../clock'
import { type Letter, MessageBus } from './message-bus'
import { type Message, MessageType } from './message-type'
import { CHANNEL, type MessageBusPackage, toPackage } from './package'

/** A window that can send and receive messages on the bus. */
export interface BusWindow {
  readonly id: number
  readonly role?: string
  readonly document?: Document
  once(event: 'closed', listener: () => void): unknown
}

/** A request on the message bus: a message whose publisher waits for an answer. */
export interface BusRequest {
  readonly message: Message
  /** The document that sent the request; undefined when the main process did. */
  readonly sender?: Document
  /** Keeps the request from all subscribers and other windows. An observer calls this when it alone answers the request. */
  preventForwarding(): void
  isPending(): boolean
  /** Answers the request. Does nothing when it has been answered already. */
  respond(reply: Message): void
  /**
   * Calls back with the reply to the request, or with undefined when the request timed out or its sender ended. Returns a function that
   * removes the callback.
   */
  onSettled(callback: (reply?: Message) => void): () => void
}

/** Milliseconds after which the bus forgets a request that has no timeout of its own. */
const LIFETIME = 180_000

/** Types of messages about sensors. They arrive many times a second, so windows that don't need them don't get them and can stay idle. */
const sensorNews = new Set<string>([
  MessageType.UsbManagerAntMessage,
  MessageType.BleChildDiscover,
  MessageType.BleChildDeviceOnCharacteristicRead,
])
/** The roles of windows that get no messages about sensors. */
const rolesWithoutSensors = new Set(['login', 'sync', 'detachedModal', 'floatingTextOverlay'])

/** The message bus as the main process uses it. It passes every message on to all connected windows except the one that sent it. */
export class MainMessageBus extends MessageBus {
  readonly #attached = new Map<number, { window: BusWindow; held?: MessageBusPackage[] }>()
  readonly #requests = new Map<string, { sender?: Document; settle(reply?: Message): void }>()
  readonly #observers = new Set<(request: BusRequest) => void>()
  /** Windows and documents for which the bus already listens to their closing. */
  readonly #watched = new WeakSet<BusWindow | Document>()

  constructor(ipc: Pick<Ipc, 'on'>, clock?: Clock) {
    super(clock)
    ipc.on(CHANNEL, (from, arrived) => {
      if (this.accepts(from)) this.receive(arrived, from)
    })
  }

  /** Connects the window to the message bus. Before this, the window gets no messages, and its own are ignored. */
  attach(window: BusWindow) {
    if (this.#attached.has(window.id)) return
    this.#attached.set(window.id, { window })
    if (this.#watched.has(window)) return
    this.#watched.add(window)
    window.once('closed', () => this.detach(window))
  }

  detach(window: BusWindow) {
    this.#attached.delete(window.id)
  }

  /** Holds back messages to the window until `resume`, because its document can't receive them yet. */
  pause(window: BusWindow) {
    const attached = this.#attached.get(window.id)
    if (attached) attached.held ??= []
  }

  /** Sends the window the messages that were held back, except requests that have timed out or been answered meanwhile. */
  resume(window: BusWindow) {
    const attached = this.#attached.get(window.id)
    const held = attached?.held ?? []
    delete attached?.held
    for (const item of held) if (this.#isAwaited(item)) this.#send(window, item)
  }

  /** Calls `observer` with each request on the bus, before any subscriber gets it. Returns a function that removes the observer. */
  observeRequests(observer: (request: BusRequest) => void): () => void {
    this.#observers.add(observer)
    return () => this.#observers.delete(observer)
  }

  protected override accepts(sender: Document) {
    return this.#attached.has(sender.window.id) && isCurrent(sender)
  }

  protected override deliver(letter: Letter) {
    this.#requests.get(letter.channel)?.settle(letter.message)
    if (letter.returnChannel !== undefined && !this.#passesObservers(letter, letter.returnChannel)) return
    super.deliver(letter)
    const parcel = letter.arrivedIn ?? toPackage(letter.message, letter)
    for (const { window, held } of this.#attached.values()) {
      if (window.id === letter.sender?.window.id) continue
      if (sensorNews.has(letter.channel) && rolesWithoutSensors.has(window.role ?? '')) continue
      if (held) held.push(parcel)
      else this.#send(window, parcel)
    }
  }

  #passesObservers({ message, sender, deadline }: Letter, returnChannel: string) {
    const callbacks = new Set<(reply?: Message) => void>()
    const stopTimer = this.clock.after(Math.max(0, deadline === undefined ? LIFETIME : deadline - this.clock.now()), () => entry.settle())
    const entry = {
      sender,
      settle: (reply?: Message) => {
        this.#requests.delete(returnChannel)
        stopTimer()
        for (const callback of callbacks) callback(reply)
      },
    }
    this.#requests.set(returnChannel, entry)
    if (sender) this.#settleAtEndOf(sender)

    let forwarded = true
    const isPending = () => this.#requests.get(returnChannel) === entry
    const request: BusRequest = {
      message,
      sender,
      preventForwarding: () => {
        forwarded = false
      },
      isPending,
      respond: (reply) => {
        if (isPending()) this.answer(returnChannel, reply)
      },
      onSettled: (callback) => {
        callbacks.add(callback)
        return () => callbacks.delete(callback)
      },
    }
    for (const observer of [...this.#observers]) observer(request)
    return forwarded
  }

  #settleAtEndOf(sender: Document) {
    if (this.#watched.has(sender)) return
    this.#watched.add(sender)
    sender.once('ended', () => {
      for (const request of [...this.#requests.values()]) if (request.sender === sender) request.settle()
    })
  }

  #isAwaited({ returnChannel, deadline }: MessageBusPackage) {
    if (returnChannel === undefined) return true
    return this.#requests.has(returnChannel) && (deadline === undefined || deadline > this.clock.now())
  }

  #send(window: BusWindow, parcel: MessageBusPackage) {
    window.document?.send(CHANNEL, parcel)
  }
}
