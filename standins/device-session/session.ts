/*
 * Carries out an application's commands on the simulated devices, and reports to it what the
 * devices do. `take` hands types that begin with "ant-" to an AntSide, which works on the same
 * DecodedDevices, and runs the others from the table here. A Bluetooth device has to be found by a
 * search before it can be connected or shown, and `#known` keeps track of that. Commands and
 * events are also recorded while a tape is armed, and `close` completes that tape after stopping
 * the devices.
 */
import { type DecodedDevice, DecodedDevices, shortUuid, type TrainerMode } from '../devices/decoded-devices'
import { AntSide } from './ant-side'
import { snapshotOf } from './snapshot'
import { type Arming, Tape } from './tape'

export interface Command {
  type: string
  [field: string]: any
}

/** Does all radio work for an application. The application sends commands, and gets the complete state of a device with each change. */
export class DeviceSession {
  readonly #devices: DecodedDevices
  readonly #ant: AntSide
  /** Bluetooth services by which the search chooses devices; an empty list finds all devices. */
  #search?: string[]
  /** Bluetooth devices that the current or an earlier search has found. */
  readonly #known = new Set<DecodedDevice>()
  #tape?: Tape

  constructor(
    private readonly toHost: (event: Command) => void,
    simulatorPort?: number,
  ) {
    const devices = new DecodedDevices(simulatorPort)
    this.#devices = devices
    this.#ant = new AntSide(devices, (event) => this.#tell(event))
    devices.on('radios', ({ bluetooth }) => this.#tell({ type: 'state', state: bluetooth ? 'poweredOn' : 'poweredOff' }))
    // While no search is on, `#search` is undefined and nothing is wanted. A wanted device is
    // reported as discovered with each advertisement, which keeps its signal strength current, but
    // gets a snapshot only the first time.
    devices.on('advertised', (device, services) => {
      const isWanted = this.#search?.length === 0 || this.#search?.some((uuid) => services.includes(shortUuid(uuid)))
      if (!isWanted) return
      const { id, name, signalStrength: rssi } = device
      this.#tell({ type: 'discovered', id, name, rssi })
      if (this.#known.has(device)) return
      this.#known.add(device)
      this.#show(device)
    })
    devices.on('lost', (device) => {
      // `delete` returns false for a device that no search has found, so its loss isn't reported.
      if (this.#known.delete(device)) this.#tell({ type: 'disconnected', id: device.id, origin: 'out-of-range' })
    })
    for (const change of ['connection', 'calibration'] as const) devices.on(change, (device) => this.#show(device))
    devices.on('read', (device) => {
      if (this.#search || device.connection === 'connected') this.#show(device)
    })
  }

  async take(command: Command) {
    const { type, deviceId } = command
    // Records the command before carrying it out, so "capture-arm" is still written to the tape
    // that it replaces.
    this.#tape?.record('command', { command })
    if (type.startsWith('ant-')) return this.#ant.take(command)
    try {
      if (!Object.hasOwn(this.#commands, type)) throw new Error('There is no such command')
      await this.#commands[type]!(command)
      if (deviceId) this.#tell({ type: 'command-outcome', command: type, deviceId, success: true })
    } catch (error) {
      this.#tell({ type: 'error', command: type, deviceId, message: (error as Error).message })
    }
  }

  async close(reason: string) {
    this.#devices.close()
    this.#ant.close()
    const tape = this.#tape
    // Taken away before the wait, so that an event that still arrives isn't sent to a tape that is
    // being completed.
    this.#tape = undefined
    await tape?.close(reason)
  }

  readonly #commands: Record<string, (command: Command) => unknown> = {
    'start-scan': ({ serviceUuids }) => (this.#search = serviceUuids),
    'stop-scan': () => (this.#search = undefined),
    connect: ({ deviceId: id }) => {
      // An unknown device is no error: the application gets "disconnected", and after it a
      // successful outcome from `take`.
      if ([...this.#known].some((device) => device.id === id)) return this.#devices.connect(id)
      this.#tell({ type: 'disconnected', id, origin: 'unknown-device' })
    },
    disconnect: ({ deviceId }) => this.#devices.disconnect(deviceId),
    write: ({ deviceId, serviceUuid, characteristicUuid, data, withoutResponse }) =>
      this.#devices.write(deviceId, serviceUuid, characteristicUuid, data, withoutResponse),
    'set-trainer-mode': ({ deviceId, mode, value }) => this.#devices.steer(deviceId, mode as TrainerMode, value),
    'request-calibration': ({ deviceId }) => this.#devices.calibrate(deviceId),
    'cancel-calibration': ({ deviceId }) => this.#devices.cancelCalibration(deviceId),
    'set-target-tilt': ({ deviceId, percentage }) => this.#devices.tell(deviceId, `slope ${percentage} %`),
    forget: ({ deviceId }) => {
      // Only removes the device from the known ones, without disconnecting it. If a search is on,
      // its next advertisement makes it known again.
      for (const device of this.#known) if (device.id === deviceId) this.#known.delete(device)
    },
    'set-user-config': ({ wheelCircumferenceMm, userWeightKg }) => {
      this.#devices.setWheelCircumference(wheelCircumferenceMm)
      this.#tell({ type: 'log', message: `rider ${userWeightKg} kg, wheel ${wheelCircumferenceMm} mm` })
    },
    'capture-arm': async (arming) => {
      const before = this.#tape
      // The new tape takes over before the old one is closed, so events in between aren't lost. If
      // it can't be created, the old one stays in use.
      this.#tape = new Tape(arming as unknown as Arming)
      await before?.close('re-arm')
    },
    // This command asks to record some devices. There's nothing to do, as all of them are always recorded.
    'capture-intent': () => {},
  }

  #show(device: DecodedDevice) {
    if (this.#known.has(device)) this.#tell({ type: 'snapshot', ...snapshotOf(device) })
  }

  #tell(event: Command) {
    this.toHost(event)
    this.#tape?.record('event', { event })
  }
}
