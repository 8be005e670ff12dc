import { Duplex } from 'node:stream'
import { Simulator } from '../devices/link'
import { BluetoothDongle } from './dongle'

/** The part of the npm package 'serialport' that the application uses for a Bluetooth dongle. */
export interface SerialPorts {
  SerialPort: {
    list(): Promise<{ path: string; manufacturer?: string; vendorId?: string; productId?: string }[]>
    new (options: { path: string; baudRate: number; autoOpen?: boolean }, opened?: Opened): SerialPort
  }
}
export interface SerialPort extends Duplex {
  readonly isOpen: boolean
  /** Opens the serial port and calls the callback. Without a callback, the event 'open' or 'error' tells the result. */
  open(opened?: Opened): void
  close(closed?: Opened): void
}
type Opened = (error: Error | null) => void

const path = process.platform === 'win32' ? 'COM3' : '/dev/ttyACM0'

/** Simulates the serial ports of a computer. There's a Bluetooth dongle at one of them while the simulated Bluetooth is switched on. */
export function simulatedPorts(simulatorPort?: number): SerialPorts {
  return {
    SerialPort: class extends SimulatedPort {
      constructor(options: { path: string; autoOpen?: boolean }, opened?: Opened) {
        super(options.path, simulatorPort)
        if (options.autoOpen !== false) this.open(opened)
      }

      static async list() {
        const simulator = new Simulator(simulatorPort)
        const isThere = await isPlugged(simulator)
        simulator.close()
        return isThere ? [{ path, manufacturer: 'Bluegiga', vendorId: '2458', productId: '0001' }] : []
      }
    },
  }
}

class SimulatedPort extends Duplex {
  #simulator?: Simulator
  #dongle?: BluetoothDongle
  /** Called once the serial port is open: sends what was written before that. */
  #whenOpen = () => {}

  constructor(
    readonly path: string,
    private readonly simulatorPort?: number,
  ) {
    // Keeps the stream usable after its end, as the serial port can be opened again.
    super({ autoDestroy: false })
  }

  get isOpen() {
    return this.#dongle !== undefined
  }

  open(opened?: Opened) {
    void this.#open().then(
      () => (opened ? opened(null) : undefined),
      (error) => (opened ? opened(error) : this.emit('error', error)),
    )
  }

  close(closed?: Opened) {
    const wasOpen = this.isOpen
    this.#leave()
    process.nextTick(() => {
      closed?.(wasOpen ? null : new Error('Port is not open'))
      if (wasOpen) this.emit('close', null)
    })
  }

  override _read() {}

  override _write(bytes: Buffer, _encoding: string, done: () => void) {
    const write = () => {
      this.#dongle!.write(bytes)
      done()
    }
    if (this.#dongle) write()
    else this.#whenOpen = write
  }

  override _destroy(error: Error | null, done: Opened) {
    this.#leave()
    done(error)
  }

  async #open() {
    if (this.#simulator) throw new Error('Port is already open')
    const simulator = new Simulator(this.simulatorPort)
    this.#simulator = simulator
    if (this.path !== path || !(await isPlugged(simulator))) {
      this.#leave()
      throw new Error(`Error: No such file or directory, cannot open ${this.path}`)
    }
    this.#dongle = new BluetoothDongle((packet) => void this.push(packet), simulator)
    const unplugged = () => {
      this.#leave()
      this.emit('close', Object.assign(new Error('the device was disconnected'), { disconnected: true }))
    }
    simulator.on('down', unplugged)
    simulator.on('adapters', ({ bluetooth }) => {
      if (!bluetooth) unplugged()
    })
    this.emit('open')
    this.#whenOpen()
    this.#whenOpen = () => {}
  }

  #leave() {
    this.#simulator?.close()
    this.#simulator = undefined
    this.#dongle = undefined
  }
}

function isPlugged(simulator: Simulator) {
  return new Promise<boolean>((resolve) => {
    simulator.once('up', () => void simulator.call('hear', ['adapters', 'advertisement']).catch(() => {}))
    simulator.once('adapters', ({ bluetooth }) => resolve(bluetooth))
    simulator.once('down', () => resolve(false))
  })
}
