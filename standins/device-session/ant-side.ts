import type { DecodedDevice, DecodedDevices, TrainerMode } from '../devices/decoded-devices'
import type { Command } from './session'
import { snapshotOf } from './snapshot'

/** An ANT+ device of which the application has been told. */
interface Known {
  /**
   * Rises each time a device is found. The message that a device is gone has the number with which it was found, and so can't cancel a
   * later message that it was found again.
   */
  generation: number
  device: DecodedDevice
  removal?: NodeJS.Timeout
}

/** Milliseconds after which an ANT+ device that is no longer received is removed. */
const memory = 10_000

/** Handles the application's commands for ANT+ devices, and reports what these devices do. Each command gets one reply. */
export class AntSide {
  #isStarted = false
  #isSearching = false
  readonly #records = new Map<string, Known>()
  // Begins at the current time, so that the numbers of found devices go on rising when this program is restarted.
  #lastGeneration = Date.now()

  constructor(
    private readonly devices: DecodedDevices,
    private readonly tell: (event: Command) => void,
  ) {
    devices.on('radios', () => {
      if (this.#isStarted) this.#tellState()
    })
    devices.on('found', (device) => this.#find(device))
    devices.on('lost', (device) => this.#lose(device))
    for (const change of ['read', 'connection', 'calibration'] as const) {
      devices.on(change, (device) => {
        const record = this.#records.get(device.id)
        if (!record) this.#find(device)
        else if (this.#isSearching || change !== 'read' || device.connection === 'connected') this.#show(record)
      })
    }
  }

  async take(command: Command) {
    const { type, requestId, id } = command
    let error: string | null = null
    try {
      if (!Object.hasOwn(this.#commands, type)) throw new Error(`There is no command "${type}"`)
      await this.#commands[type]!(command)
    } catch (failure) {
      error = (failure as Error).message
    }
    this.tell({ type: 'ant-reply', requestId, error })
    if (id) this.tell({ type: 'ant-command-result', id, command: type, success: error === null, error })
  }

  close() {
    for (const { removal } of this.#records.values()) clearTimeout(removal)
  }

  readonly #commands: { [type: string]: (command: Command) => unknown } = {
    'ant-start': () => {
      this.#isStarted = true
      this.#tellState()
    },
    'ant-start-search': () => this.#search(true),
    'ant-stop-search': () => this.#search(false),
    'ant-suspend': async () => {
      const connected = [...this.#records.values()].filter(({ device }) => device.connection !== 'disconnected')
      this.#isStarted = false
      this.#isSearching = false
      this.close()
      this.#records.clear()
      for (const { device } of connected) await this.devices.disconnect(device.id)
    },
    'ant-connect': ({ id }) => this.devices.connect(id),
    'ant-disconnect': ({ id }) => this.devices.disconnect(id),
    'ant-forget': ({ id }) => {
      clearTimeout(this.#records.get(id)?.removal)
      this.#records.delete(id)
    },
    'ant-set-trainer-mode': ({ id, mode, value }) => this.devices.steer(id, mode as TrainerMode, value),
    'ant-request-zero-calibration': ({ id }) => this.devices.calibrate(id),
    'ant-request-spindown': ({ id }) => this.devices.calibrate(id),
    'ant-cancel-spindown': ({ id }) => this.devices.cancelCalibration(id),
    // The application may send settings for a device that hasn't been found yet. That's no error, but the device doesn't get them.
    'ant-set-calibration-offset': ({ id, offset }) => this.#configure(id, `offset ${offset}`),
    'ant-set-user-config': ({ id, wheelCircumferenceMeters: wheel, riderWeightKg }) => {
      if (wheel) this.devices.setWheelCircumference(wheel * 1000, id)
      return this.#configure(id, `rider ${riderWeightKg ?? '?'} kg, wheel ${wheel ?? '?'} m`)
    },
  }

  async #configure(id: string, text: string) {
    if (this.#records.has(id)) await this.devices.tell(id, text)
  }

  #search(on: boolean) {
    if (!this.#isStarted) throw new Error("ANT+ hasn't been started")
    this.#isSearching = on
    this.#tellState()
    for (const device of this.devices.inRange) this.#find(device)
  }

  #tellState() {
    const isAvailable = this.devices.radios.stick
    const state = !isAvailable ? 'unavailable' : this.#isSearching ? 'searching' : 'ready'
    this.tell({ type: 'ant-state', state, isAvailable })
  }

  #find(device: DecodedDevice) {
    const known = this.#records.get(device.id)
    if (device.road !== 'ant' || !(known || this.#isSearching)) return
    clearTimeout(known?.removal)
    const record = { device, generation: known?.generation ?? ++this.#lastGeneration }
    this.#records.set(device.id, record)
    this.#show(record, known ? 'ant-snapshot' : 'ant-discovered')
  }

  #lose(device: DecodedDevice) {
    const record = this.#records.get(device.id)
    if (!record) return
    this.#show(record, 'ant-snapshot', true)
    record.removal = setTimeout(() => {
      this.#records.delete(device.id)
      this.tell({ type: 'ant-removed', id: device.id, generation: record.generation })
    }, memory)
  }

  #show({ device, generation }: Known, type = 'ant-snapshot', isLost = false) {
    const [deviceType, deviceNumber] = device.id.split(':').slice(1).map(Number)
    // Manufacturer number 255 is reserved for devices in development.
    const identity = { manufacturerId: 255, modelNumber: 1, hardwareVersion: 1, softwareVersion: 1 }
    this.tell({ type, ...snapshotOf(device), generation, deviceType, deviceNumber, isLost, ...identity })
  }
}
