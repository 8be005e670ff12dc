import { EventEmitter } from 'node:events'
import { isDeepStrictEqual } from 'node:util'
import { type Adapters, type DeviceKind, type DeviceState, type Load, type Readings, Simulator } from './link'
import { SpinDown } from './spin-down'

/** A simulated device with its values in watts or beats a minute, for programs that don't deal with the bytes of its protocol. */
export interface DecodedDevice {
  /**
   * The device's id for applications: a Bluetooth address such as "c0:00:00:00:47:11", or kind and number of an ANT+ device, such as
   * "ant:11:12345".
   */
  readonly id: string
  readonly name: string
  /** The device's name in `npm run simulator`. */
  readonly shortName: string
  readonly road: 'bluetooth' | 'ant'
  readonly kind: DeviceKind
  readings: Readings
  /** Signal strength in dBm, if the device reports it. */
  signalStrength?: number
  connection: 'connecting' | 'connected' | 'disconnected'
  calibration: Calibration
}

export interface Calibration {
  isRunning: boolean
  /** True when a trainer's calibration has begun and waits for the rider to speed up. */
  isReady: boolean
  /** Result of the last calibration. */
  result?: { successful: false } | { successful: true; at: number; offset: number; temperature?: number; seconds?: number }
}

interface DecodedEvents {
  /** Sent when the list of the computer's usable radios has changed. */
  radios: [radios: Adapters]
  found: [device: DecodedDevice]
  lost: [device: DecodedDevice]
  /** Sent when a Bluetooth device that isn't connected has advertised itself. */
  advertised: [device: DecodedDevice, services: string[]]
  /** Sent every second with new readings of a connected device. */
  read: [device: DecodedDevice]
  connection: [device: DecodedDevice]
  calibration: [device: DecodedDevice]
}

/**
 * Speed in km/h that a trainer needs for its calibration, which measures how long the wheel then rolls on. The simulated rider goes a
 * little faster.
 */
export const readySpeed = 30
const usualWheel = 2096

const loads = {
  erg: (watts: number): Load => ({ watts }),
  resistance: (resistance: number): Load => ({ resistance }),
  /** Converts the level of a trainer's brake, from 0 to 9, to a resistance from 0 to 1. */
  standard: (level: number): Load => ({ resistance: level / 9 }),
}
export type TrainerMode = keyof typeof loads

const connectingTime = 300
const zeroCalibrationTime = 2000

const titles: Record<DeviceKind, string> = {
  trainer: 'Trainer',
  heartRate: 'Heart Rate',
  power: 'Power Meter',
  cadence: 'Cadence',
  speed: 'Speed',
  speedCadence: 'Speed/Cadence',
}

/** Finds and connects the simulated devices and decodes their values, in place of a program that does so with a real radio. */
export class DecodedDevices extends EventEmitter<DecodedEvents> {
  readonly #simulator: Simulator
  readonly #devices = new Map<string, DecodedDevice>()
  /** The computer's radios. Undefined until the program that simulates the devices has reported them. */
  #radios?: Adapters
  #states: DeviceState[] = []
  readonly #names = new Map<string, string>()
  readonly #wheels = new Map<string, number>()
  /** For each device, the timer that completes its connection or calibration. */
  readonly #stops = new Map<DecodedDevice, NodeJS.Timeout>()
  readonly #spinDowns = new Map<DecodedDevice, SpinDown>()

  /** @param allowed The radios that this program may use. */
  constructor(port?: number, allowed: Adapters = { bluetooth: true, stick: true }) {
    super()
    this.#simulator = new Simulator(port)
    const use = ({ bluetooth, stick }: Adapters) => {
      const before = this.#radios
      this.#radios = { bluetooth: bluetooth && allowed.bluetooth, stick: stick && allowed.stick }
      if (isDeepStrictEqual(before, this.#radios)) return
      this.emit('radios', this.#radios)
      this.#compare()
    }
    this.#simulator.on('up', () => void this.#simulator.call('hear', ['adapters', 'devices', 'advertisement']).catch(() => {}))
    this.#simulator.on('down', () => use({ bluetooth: false, stick: false }))
    this.#simulator.on('adapters', use)
    this.#simulator.on('devices', (states) => {
      this.#states = states
      this.#compare()
      for (const device of this.#devices.values()) {
        this.emit('read', device)
        this.#rollOut(device)
      }
    })
    // Treats the device as gone: after it was switched off and on again, it has to be connected anew.
    this.#simulator.on('disconnected', ({ id }) => {
      this.#states = this.#states.filter((state) => state.id !== id)
      this.#compare()
    })
    this.#simulator.on('advertisement', ({ id, name, services, rssi }) => {
      this.#names.set(id, name)
      this.#compare()
      const device = this.#devices.get(publicId('bluetooth', id))
      if (!device) return
      device.signalStrength = rssi
      this.emit('advertised', device, services)
    })
  }

  get radios(): Adapters {
    return this.#radios ?? { bluetooth: false, stick: false }
  }

  get inRange(): Iterable<DecodedDevice> {
    return this.#devices.values()
  }

  get(id: string): DecodedDevice {
    const device = this.#devices.get(id)
    if (!device) throw new Error(`No device ${id} is in range`)
    return device
  }

  async connect(id: string) {
    const device = this.get(id)
    if (device.connection !== 'disconnected') return
    this.#connection(device, 'connecting')
    this.#stops.set(
      device,
      setTimeout(() => this.#connection(device, 'connected'), connectingTime),
    )
    if (device.road === 'bluetooth') await this.#simulator.call('connect', linkId(id))
  }

  async disconnect(id: string) {
    const device = this.get(id)
    if (device.connection === 'disconnected') return
    this.#stop(device)
    this.#connection(device, 'disconnected')
    if (device.road === 'bluetooth') await this.#simulator.call('disconnect', linkId(id))
  }

  /** Writes bytes to a characteristic. */
  async write(id: string, service: string, characteristic: string, bytes: number[], withoutResponse: boolean) {
    const place = { id: linkId(id), service: shortUuid(service), characteristic: shortUuid(characteristic) }
    // The device accepts commands only from programs that get its notifications, so this subscribes first. Values without notifications
    // refuse that, which does no harm.
    await this.#simulator.call('subscribe', place, true).catch(() => {})
    await this.#simulator.call('write', place, Buffer.from(bytes).toString('hex'), withoutResponse)
  }

  async steer(id: string, mode: TrainerMode, value: number) {
    this.#connected(id)
    if (!Object.hasOwn(loads, mode) || !Number.isFinite(value)) throw new Error(`There is no trainer mode ${mode} ${value}`)
    await this.#simulator.call('steer', linkId(id), loads[mode](value))
  }

  /** Sends the device a slope or a setting such as the rider's weight. Returns false when trainers are set not to answer. */
  async tell(id: string, text: string) {
    return await this.#simulator.call('command', this.get(id).shortName, text)
  }

  /**
   * Sets the wheel circumference in millimetres for the device with this id. Without an id it applies to all devices that have none of
   * their own.
   */
  setWheelCircumference(wheel: number, id = '') {
    this.#wheels.set(id, wheel)
  }

  /**
   * Calibrates a device. A trainer measures how long its wheel rolls on without pedalling; a power meter takes the force that it measures
   * now for zero.
   */
  async calibrate(id: string) {
    const device = this.#connected(id)
    if (device.calibration.isRunning) return
    const isTrainer = device.kind === 'trainer'
    this.#calibration(device, { isRunning: true, isReady: false })
    let answers: boolean
    try {
      answers = await this.tell(id, isTrainer ? 'spin-down' : 'zero offset')
    } catch {
      return this.#calibration(device, { isRunning: false, isReady: false, result: { successful: false } })
    }
    if (!device.calibration.isRunning) return
    // A trainer that is set not to answer never reports the end of its calibration, so the caller has to give up by itself.
    if (isTrainer && !answers) return
    if (isTrainer) {
      this.#spinDowns.set(device, new SpinDown(readySpeed))
      this.#calibration(device, { isRunning: true, isReady: true })
      return this.#rollOut(device)
    }
    const result = { successful: true, at: Date.now(), offset: 512 } as const
    this.#stops.set(
      device,
      setTimeout(() => this.#calibration(device, { isRunning: false, isReady: false, result }), zeroCalibrationTime),
    )
  }

  cancelCalibration(id: string) {
    const device = this.get(id)
    if (!device.calibration.isRunning) return
    this.#stop(device)
    this.#calibration(device, { isRunning: false, isReady: false })
  }

  close() {
    this.#simulator.close()
    for (const device of this.#devices.values()) this.#stop(device)
    this.removeAllListeners()
  }

  #connected(id: string) {
    const device = this.get(id)
    if (device.connection !== 'connected') throw new Error(`${device.name} isn't connected`)
    return device
  }

  /** Compares the devices in range with those that were in range before, and reports found and lost ones. */
  #compare() {
    const heard = this.#states.filter(({ road }) => (road === 'ant' ? this.radios.stick : this.radios.bluetooth))
    const ids = new Set(heard.map(({ road, id }) => publicId(road, id)))
    for (const device of this.#devices.values()) {
      if (ids.has(device.id)) continue
      this.#stop(device)
      this.#devices.delete(device.id)
      device.connection = 'disconnected'
      this.emit('lost', device)
    }
    for (const { id: linkId, name: shortName, road, kind, ...readings } of heard) {
      const id = publicId(road, linkId)
      const name = road === 'ant' ? `${titles[kind]} ${id.split(':')[2]}` : this.#names.get(linkId)
      const device = this.#devices.get(id)
      if (device) device.readings = this.#measured(id, readings)
      if (device || !name) continue
      const found: DecodedDevice = {
        id,
        name,
        shortName,
        road,
        kind,
        readings: this.#measured(id, readings),
        connection: 'disconnected',
        calibration: { isRunning: false, isReady: false },
      }
      this.#devices.set(id, found)
      this.emit('found', found)
    }
  }

  #measured(id: string, readings: Readings): Readings {
    const wheel = this.#wheels.get(id) ?? this.#wheels.get('') ?? usualWheel
    return readings.speed === undefined ? readings : { ...readings, speed: (readings.speed * wheel) / usualWheel }
  }

  #rollOut(device: DecodedDevice) {
    const seconds = this.#spinDowns.get(device)?.take(device.readings.speed ?? 0)
    if (seconds === undefined) return
    this.#stop(device)
    const result = { successful: true, at: Date.now(), offset: 16, temperature: 21, seconds } as const
    this.#calibration(device, { isRunning: false, isReady: false, result })
  }

  #stop(device: DecodedDevice) {
    clearTimeout(this.#stops.get(device))
    this.#stops.delete(device)
    this.#spinDowns.delete(device)
  }

  #connection(device: DecodedDevice, connection: DecodedDevice['connection']) {
    device.connection = connection
    if (connection === 'disconnected') device.calibration = { isRunning: false, isReady: false }
    this.emit('connection', device)
  }

  #calibration(device: DecodedDevice, calibration: Calibration) {
    device.calibration = calibration
    this.emit('calibration', device)
  }
}

const publicId = (road: string, id: string) => (road === 'ant' ? id.replaceAll('-', ':') : id.match(/../g)!.join(':'))
const linkId = (id: string) => id.replaceAll(':', id.startsWith('ant') ? '-' : '')

/** Shortens a Bluetooth UUID: those that the standard assigns become four digits, all others lose their dashes. */
export const shortUuid = (uuid: string) =>
  uuid
    .toLowerCase()
    .replace(/^0000(....)-0000-1000-8000-00805f9b34fb$/, '$1')
    .replaceAll('-', '')
