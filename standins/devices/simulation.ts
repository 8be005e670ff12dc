/*
 * Keeps one rider and a list of devices, and turns the passing of time into events. A device
 * that's switched on has its own timer, which sends ANT pages or Bluetooth advertisements, while
 * another timer reports all states once a second. Everything goes out as the single event `event`,
 * and listeners pick what they need by its kind. Commands flow the other way: they change the load
 * of the shared rider, from which the devices take their next readings. The timers run until
 * `close` is called.
 */
import { EventEmitter } from 'node:events'
import type { AntDevice } from './ant-device'
import type { BluetoothDevice } from './bluetooth-device'
import type { Device, World } from './device'
import type { Adapters, DeviceState, Event, Load } from './link'
import { laterMakers, makers } from './makers/all'
import { Rider } from './rider'

/**
 * Comparing `road` tells TypeScript which of the two it is, and so whether `drop` or `nextPage`
 * exists.
 */
type AnyDevice = Device & (BluetoothDevice | AntDevice)

/** Simulates the rider and all devices, and switches devices and radios on and off. */
export class Simulation extends EventEmitter<{ event: [event: Event] }> {
  readonly #adapters: Adapters = { bluetooth: true, stick: true }
  /**
   * The devices are created with this same object, so its flags are changed in place. A new object
   * would leave them with the old flags.
   */
  readonly #world: World
  readonly #devices: AnyDevice[]
  /** Devices that are switched on, each with the timer by which it sends its messages. */
  readonly #on = new Map<AnyDevice, NodeJS.Timeout>()
  /**
   * This starts before the constructor has set the world and the devices, but the first call can't
   * come until the constructor is done.
   */
  readonly #everySecond = setInterval(() => this.#tell({ event: 'devices', data: this.states() }), 1000)

  /** @param laterKinds Devices that are switched off at the start. */
  constructor(kinds = makers, rider = new Rider(), laterKinds = laterMakers) {
    super()
    const report = (device: string, text: string) => this.#tell({ event: 'command', data: { time: Date.now(), device, text } })
    this.#world = { rider, refuses: false, isMute: false, report }
    // Every program that uses the devices listens to these events, so the number of listeners isn't limited.
    this.setMaxListeners(0)
    this.#devices = [...kinds, ...laterKinds].map((Kind) => new Kind(this.#world))
    // Relies on the order above: the devices that are on at the start come first in the list.
    for (const device of this.#devices.slice(0, kinds.length)) this.#switchOn(device)
  }

  get adapters(): Adapters {
    return { ...this.#adapters }
  }

  states(): DeviceState[] {
    // One ride serves all devices, so their readings belong to the same moment.
    const ride = this.#world.rider.ride()
    const devices = this.#devices.filter((device) => this.#on.has(device))
    return devices.map((device) => {
      const { id, name, road, kind } = device
      return { id, name, road, kind, ...device.readings(ride) }
    })
  }

  /** Finds a Bluetooth device by its id. Throws when it's switched off, as if it were out of reach. */
  peripheral(id: string) {
    const device = this.#find(id)
    if (device?.road !== 'bluetooth' || !this.#adapters.bluetooth) throw new Error(`No Bluetooth device ${id} is in range`)
    return device
  }

  /**
   * Returns false, without an error, when the device is unknown, switched off or not an ANT
   * device.
   */
  acknowledge(id: string, page: Buffer) {
    const device = this.#find(id)
    if (device?.road !== 'ant') return false
    device.take(page)
    return true
  }

  steer(id: string, load: Load) {
    const device = this.#find(id)
    if (device?.kind !== 'trainer') throw new Error(`There is no trainer ${id}`)
    // For example, a resistance of 0.456 is reported as "resistance 0.46", but the rider gets the
    // exact value.
    this.command(device.name, 'watts' in load ? `${load.watts} W` : `resistance ${Math.round(load.resistance * 100) / 100}`, load)
  }

  command(device: string, text: string, load?: Load) {
    // Reported before the error is thrown, so that listeners also see refused commands, such as
    // "refuses 250 W".
    this.#world.report(device, this.#world.refuses ? `refuses ${text}` : text)
    if (this.#world.refuses) throw new Error(`${device} refuses commands`)
    if (load) this.#world.rider.load = load
    // A mute trainer still applies the load. Only the result tells the caller that no answer came.
    return !this.#world.isMute
  }

  ride() {
    return this.#world.rider.ride()
  }

  /** Runs a command of `npm run simulator`, given as words, and returns the text to print. */
  tell([word, ...names]: string[]): string {
    const { rider } = this.#world
    if (word === 'stop' || word === 'pedal') {
      rider.isPedalling = word === 'pedal'
      return rider.isPedalling ? 'The rider pedals' : 'The rider has stopped'
    }
    if (word === 'refuse' || word === 'mute' || word === 'obey') {
      // Each of the three words sets both flags, so "mute" also ends a refusal, and "obey" clears
      // both.
      this.#world.refuses = word === 'refuse'
      this.#world.isMute = word === 'mute'
      if (this.#world.refuses) for (const device of this.#devices) device.refuse?.()
      return { refuse: 'Trainers refuse commands', mute: 'Trainers answer nothing', obey: 'Trainers obey' }[word]
    }
    if (word !== 'on' && word !== 'off') throw new Error(`"${word}" isn't one of stop, pedal, refuse, mute, obey, on NAME, off NAME`)
    // Names are handled in turn: an unknown one throws, but those before it stay switched. Without
    // names, nothing changes and the list is still returned.
    for (const name of names) this.#switch(name, word === 'on')
    const all = [...Object.entries(this.#adapters), ...this.#devices.map((device) => [device.name, this.#on.has(device)] as const)]
    return all.map(([name, isOn]) => `${name} is ${isOn ? 'on' : 'off'}`).join('\n')
  }

  close() {
    clearInterval(this.#everySecond)
    for (const device of this.#devices) this.#switchOff(device)
    this.removeAllListeners()
  }

  #find(id: string) {
    // Searches only devices that are switched on, so to callers a device that's off is the same as
    // an unknown one.
    return [...this.#on.keys()].find((device) => device.id === id)
  }

  #switch(name: string, on: boolean) {
    if (name === 'bluetooth' || name === 'stick') {
      this.#adapters[name] = on
      // Connections end, but the devices stay on and their timers keep running. So they advertise
      // again once the adapter is back.
      if (name === 'bluetooth' && !on) for (const device of this.#devices) if (device.road === 'bluetooth') device.drop()
      this.#tell({ event: 'adapters', data: this.adapters })
      return
    }
    const device = this.#devices.find((device) => device.name === name)
    const names = () => [...Object.keys(this.#adapters), ...this.#devices.map(({ name }) => name)].join(', ')
    if (!device) throw new Error(`There is no "${name}". Names are ${names()}`)
    if (on) this.#switchOn(device)
    else this.#switchOff(device)
  }

  #switchOn(device: AnyDevice) {
    // A second timer would replace the first one in the map, and nothing could stop the first any
    // more.
    if (this.#on.has(device)) return
    const timer =
      device.road === 'ant'
        ? setInterval(() => this.#sendPage(device), (device.channel.period / 32768) * 1000)
        : setInterval(() => this.#advertise(device), device.advertisingInterval)
    this.#on.set(device, timer)
  }

  #switchOff(device: AnyDevice) {
    // For a device that's already off this gets undefined, which does nothing, so switching off
    // twice does no harm to the timers.
    clearInterval(this.#on.get(device))
    this.#on.delete(device)
    if (device.road === 'bluetooth') device.drop()
  }

  #sendPage(device: AntDevice) {
    const { id, channel } = device
    this.#tell({ event: 'page', data: { id, channel, page: device.nextPage().toString('hex') } })
  }

  #advertise({ id, localName: name, advertised: services }: BluetoothDevice) {
    if (this.#adapters.bluetooth) this.#tell({ event: 'advertisement', data: { id, name, services, rssi: signalStrength() } })
  }

  #tell(event: Event) {
    this.emit('event', event)
  }
}

/** Signal strength between -60 and -70 dBm, as from a bike beside the computer. */
export const signalStrength = () => -60 - Math.floor(Math.random() * 10)
