import { type Document, type Ipc, isCurrent } from '../../platform/main/ipc'
import type { Clock } from '../clock'
import { type Letter, MessageBus } from './message-bus'
import { type Message, MessageType } from './message-type'
import { CHANNEL, type MessageBusPackage, toPackage } from './package'

/** A window that the bus can reach. */
export interface BusWindow {
  readonly id: number
  readonly role?: string
  readonly document?: Document
  once(event: 'closed', listener: () => void): unknown
}

/** A message whose publisher waits for an answer. */
export interface BusRequest {
  readonly message: Message
  /** Absent for a request of the main process itself. */
  readonly sender?: Document
  /** Keeps the request from all subscribers here and from the other windows: the observer answers it. */
  preventForwarding(): void
  isPending(): boolean
  /** Does nothing once somebody has answered. */
  respond(reply: Message): void
  /** Called without a reply when the time was up or the sender ended. Answers a function that removes the callback. */
  onSettled(callback: (reply?: Message) => void): () => void
}

/** How long a request is remembered whose publisher didn't say how long it waits. */
const LIFETIME = 180_000

/** What sensors say, many times a second each. Their windows would wake for nothing if all others got it, too. */
const sensorNews = new Set<string>([
  MessageType.UsbManagerAntMessage,
  MessageType.BleChildDiscover,
  MessageType.BleChildDeviceOnCharacteristicRead,
])
/** Those that never work with sensors. */
const rolesWithoutSensors = new Set(['login', 'sync', 'detachedModal', 'floatingTextOverlay'])

/** The hub: it delivers to the main process and passes every message on to all attached windows but the sender's. */
export class MainMessageBus extends MessageBus {
  readonly #attached = new Map<number, { window: BusWindow; held?: MessageBusPackage[] }>()
  readonly #requests = new Map<string, { sender?: Document; settle(reply?: Message): void }>()
  readonly #observers = new Set<(request: BusRequest) => void>()
  /** Windows and documents whose end we hear of. */
  readonly #watched = new WeakSet<BusWindow | Document>()

  constructor(ipc: Pick<Ipc, 'on'>, clock?: Clock) {
    super(clock)
    ipc.on(CHANNEL, (from, arrived) => {
      if (this.accepts(from)) this.receive(arrived, from)
    })
  }

  /** Until then the window hears nothing, and nothing is heard from it. */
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

  /** Keeps the window's messages until `resume`, while its document can't listen yet. */
  pause(window: BusWindow) {
    const attached = this.#attached.get(window.id)
    if (attached) attached.held ??= []
  }

  /** Requests that nobody waits for any more are left out. */
  resume(window: BusWindow) {
    const attached = this.#attached.get(window.id)
    const held = attached?.held ?? []
    delete attached?.held
    for (const item of held) if (this.#isAwaited(item)) this.#send(window, item)
  }

  /** Each request passes the observers before anybody else hears it. Answers a function that removes this one. */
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
