import type { Device, World } from './device'
import type { DeviceKind, Place, Property, Readings, Service } from './link'
import type { Ride } from './rider'

export interface Characteristic {
  properties: Property[]
  /**
   * Returns the current value of a Bluetooth characteristic. It's sent when an application reads it, and also as a notification when
   * `every` is set.
   */
  value?: () => Buffer
  /** Milliseconds between notifications of this value. Without it the device notifies only when it has something to report. */
  every?: number
  /** Handles a value that an application has written. Throws the error that the device answers when it refuses the value. */
  write?: (value: Buffer, from: Central) => void
}

export const readable = (value: Buffer | string): Characteristic => ({ properties: ['read'], value: () => Buffer.from(value as Buffer) })
export const measured = (every: number, value: () => Buffer): Characteristic => ({ properties: ['notify'], every, value })

/** The other end of a Bluetooth connection to a simulated device: an application or its radio. */
export interface Central {
  notified(place: Place, value: Buffer): void
  dropped(id: string): void
}

type Characteristics = Record<string, Characteristic>

/** A simulated Bluetooth device with its services. It accepts any number of connections. */
export abstract class BluetoothDevice implements Device {
  readonly road = 'bluetooth'
  abstract readonly id: string
  abstract readonly name: string
  abstract readonly kind: DeviceKind
  abstract readonly localName: string
  /** The services that its advertisement names. */
  abstract readonly advertised: string[]
  abstract readonly services: Record<string, Characteristics>
  /** Milliseconds between advertisements. */
  readonly advertisingInterval: number = 250
  #waiting?: NodeJS.Timeout
  /** The connected applications, each with the values that it wants to be notified of, and the timers for these notifications. */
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

  /** Ends all connections to this device, as when it's switched off. */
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

  /** Called when an application has disconnected from this device, or its connection was lost. */
  protected left(_central: Central) {}

  /**
   * Throws unless the application gets notifications of the characteristic to which it writes commands: the device sends its answers as
   * notifications.
   */
  protected expectListener(central: Central, service: string, characteristic: string) {
    if (this.#listens(central, this.services[service]![characteristic]!)) return
    throw new Error('Client Characteristic Configuration Descriptor improperly configured')
  }

  /** Sends a notification after a delay. If another one is still waiting, that one is cancelled. */
  protected later(milliseconds = 0, say?: () => void) {
    clearTimeout(this.#waiting)
    this.#waiting = say && setTimeout(say, milliseconds)
  }

  /** Sends a notification to all applications that have subscribed to this value, or only to the given one. */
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

/** What differs between simulated devices of the same class, such as id and name. */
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

/** The standard Bluetooth service that tells a device's maker and model. */
export const deviceInformation = (modelNumber: string, serialNumber: string) => ({
  '180a': {
    '2a29': readable('GlimmerFenn'),
    '2a24': readable(modelNumber),
    '2a25': readable(serialNumber),
    '2a26': readable('1.0.0'),
    '2a27': readable('1'),
  },
})
