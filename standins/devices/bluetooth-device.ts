import type { Device, World } from './device'
import type { DeviceKind, Place, Property, Readings, Service } from './link'
import type { Ride } from './rider'

export interface Characteristic {
  properties: Property[]
  /** What is read, and notified when there's an interval. */
  value?: () => Buffer
  /** Milliseconds between notifications. Without it they come when the device has something to say. */
  every?: number
  /** Throws what the peripheral answers when it refuses. */
  write?: (value: Buffer, from: Central) => void
}

export const readable = (value: Buffer | string): Characteristic => ({ properties: ['read'], value: () => Buffer.from(value as Buffer) })
export const measured = (every: number, value: () => Buffer): Characteristic => ({ properties: ['notify'], every, value })

/** Whoever is connected to a device. */
export interface Central {
  notified(place: Place, value: Buffer): void
  dropped(id: string): void
}

type Characteristics = Record<string, Characteristic>

/** A peripheral with its services. It takes any number of connections. */
export abstract class BluetoothDevice implements Device {
  readonly road = 'bluetooth'
  abstract readonly id: string
  abstract readonly name: string
  abstract readonly kind: DeviceKind
  abstract readonly localName: string
  /** Of its services, those that its advertisement names. */
  abstract readonly advertised: string[]
  abstract readonly services: Record<string, Characteristics>
  /** In milliseconds. */
  readonly advertisingInterval: number = 250
  #waiting?: NodeJS.Timeout
  /** Who is connected, with the timer of each characteristic that they listen to. */
  readonly #centrals = new Map<Central, Map<Characteristic, NodeJS.Timeout | undefined>>()

  constructor(protected readonly world: World) {}

  abstract readings(ride: Ride): Readings

  connect(central: Central) {
    if (!this.#centrals.has(central)) this.#centrals.set(central, new Map())
  }

  disconnect(central: Central) {
    for (const timer of this.#centrals.get(central)?.values() ?? []) clearInterval(timer)
    if (this.#centrals.delete(central)) this.left(central)
  }

  /** Ends all connections, as when it's switched off. */
  drop() {
    this.later()
    for (const central of [...this.#centrals.keys()]) {
      this.disconnect(central)
      central.dropped(this.id)
    }
  }

  discover(): Service[] {
    return Object.entries(this.services).map(([uuid, characteristics]) => ({
      uuid,
      characteristics: Object.entries(characteristics).map(([uuid, { properties }]) => ({ uuid, properties })),
    }))
  }

  read(place: Place): Buffer {
    const { value } = this.#find(place, 'read')
    return value!()
  }

  write(central: Central, place: Place, value: Buffer, withoutResponse?: boolean) {
    const { write } = this.#find(place, withoutResponse ? 'writeWithoutResponse' : 'write')
    write!(value, central)
  }

  subscribe(central: Central, place: Place, on: boolean) {
    const characteristic = this.#find(place, 'notify', 'indicate')
    const subscriptions = this.#centrals.get(central)!
    clearInterval(subscriptions.get(characteristic))
    subscriptions.delete(characteristic)
    if (!on) return
    const { every, value } = characteristic
    const timer = every === undefined ? undefined : setInterval(() => central.notified(place, value!()), every)
    subscriptions.set(characteristic, timer)
  }

  /** A central has gone, whoever ended the connection. */
  protected left(_central: Central) {}

  /** A control point takes commands only from those who hear its answers. */
  protected expectListener(central: Central, service: string, characteristic: string) {
    if (this.#listens(central, this.services[service]![characteristic]!)) return
    throw new Error('Client Characteristic Configuration Descriptor improperly configured')
  }

  /** Has something to say after so many milliseconds, in place of what it was about to say. */
  protected later(milliseconds = 0, say?: () => void) {
    clearTimeout(this.#waiting)
    this.#waiting = say && setTimeout(say, milliseconds)
  }

  /** Notifies those who listen, or one of them. */
  protected notify(service: string, characteristic: string, value: Buffer, only?: Central) {
    if (this.kind === 'trainer' && this.world.isMute) return
    const place = { id: this.id, service, characteristic }
    for (const central of only ? [only] : this.#centrals.keys()) {
      if (this.#listens(central, this.services[service]![characteristic]!)) central.notified(place, value)
    }
  }

  #listens(central: Central, characteristic: Characteristic) {
    return this.#centrals.get(central)?.has(characteristic) ?? false
  }

  #find({ service, characteristic }: Place, ...properties: Property[]) {
    const found = this.services[service]?.[characteristic]
    if (!found) throw new Error(`${this.localName} has no characteristic ${service}/${characteristic}`)
    if (!properties.some((property) => found.properties.includes(property))) {
      throw new Error(`${this.localName} doesn't offer to ${properties.join(' or ')} ${characteristic}`)
    }
    return found
  }
}

/** By which devices of one class differ. */
export interface Identity {
  id: string
  name: string
  localName: string
}

export abstract class NamedDevice<About extends Identity = Identity> extends BluetoothDevice {
  readonly id: string
  readonly name: string
  readonly localName: string

  constructor(
    world: World,
    protected readonly about: About,
  ) {
    super(world)
    this.id = about.id
    this.name = about.name
    this.localName = about.localName
  }
}

/** The service in which a device names its maker. */
export const deviceInformation = (modelNumber: string, serialNumber: string) => ({
  '180a': {
    '2a29': readable('GlimmerFenn'),
    '2a24': readable(modelNumber),
    '2a25': readable(serialNumber),
    '2a26': readable('1.0.0'),
    '2a27': readable('1'),
  },
})
