import { BluetoothDevice, type Central, type Characteristic, deviceInformation, measured, readable } from '../bluetooth-device'
import type { Load, Readings } from '../link'
import { numbers } from '../numbers'
import type { Ride } from '../rider'
import { rollingTime } from '../spin-down'

export const fitnessMachine = '1826'
const controlPoint = '2ad9'
const status = '2ada'

const maximumWatts = 2000
/** Maximum resistance of the trainer, in tenths, as the Bluetooth protocol sends it. */
const maximumResistance = 200

const result = { success: 1, notSupported: 2, invalidParameter: 3, failed: 4, notPermitted: 5 } as const
type Result = (typeof result)[keyof typeof result]

/** A smart trainer with the standard Bluetooth service for fitness machines. Only one application at a time can control it. */
export class StandardTrainer extends BluetoothDevice {
  readonly id: string = 'c00000004711'
  readonly name: string = 'trainer'
  readonly kind = 'trainer'
  readonly localName: string = 'Trainer 4711'
  readonly advertised = [fitnessMachine]
  readonly services: Record<string, Record<string, Characteristic>> = {
    [fitnessMachine]: {
      // What the trainer reports about itself: it measures cadence and power; its resistance and power can be controlled, and it can be
      // calibrated.
      '2acc': readable(numbers([4, (1 << 1) | (1 << 14)], [4, (1 << 2) | (1 << 3) | (1 << 15)])),
      '2ad2': measured(500, () => this.#bikeData()),
      '2ad6': readable(numbers([2, 0], [2, maximumResistance], [2, 1])),
      '2ad8': readable(numbers([2, 0], [2, maximumWatts], [2, 1])),
      [controlPoint]: { properties: ['write', 'indicate'], write: (value, from) => this.#command(value, from) },
      [status]: { properties: ['notify'] },
    },
    ...deviceInformation('Trainer', '4711'),
  }
  protected controller?: Central

  readings({ power, cadence, speed }: Ride): Readings {
    return { power, cadence, speed }
  }

  refuse() {
    if (this.controller) this.notify(fitnessMachine, status, Buffer.from([0xff]), this.controller)
    this.controller = undefined
    this.#spinDown(false)
  }

  protected override left(central: Central) {
    if (this.controller === central) this.controller = undefined
  }

  #bikeData() {
    const { speed, cadence, power } = this.world.rider.ride()
    // The first bit says that the speed is missing. It isn't set here, so the speed is included.
    return numbers([2, (1 << 2) | (1 << 6)], [2, speed * 100], [2, cadence * 2], [2, power])
  }

  /** Calibrates the trainer: waits until the rider is fast enough, and then reports a result without waiting for the rider to stop. */
  #spinDown(on: boolean) {
    // Message that the calibration has succeeded, and that the wheel rolled on for so many milliseconds.
    const over = numbers([1, 0x14], [1, 2], [2, rollingTime])
    const roll = () => {
      if (this.world.rider.ride().speed < spinDownSpeed) this.later(100, roll)
      else this.later(rollingTime, () => this.notify(fitnessMachine, status, over))
    }
    if (on) roll()
    else this.later()
  }

  #command(value: Buffer, from: Central) {
    this.expectListener(from, fitnessMachine, controlPoint)
    const { text, answer } = this.#obey(value, from)
    const isDone = answer === result.success
    this.world.report(this.name, isDone ? text : `refuses ${text}`)
    const speeds = isDone && value[0] === 0x13 && value[1] === 1 ? spinDownSpeeds : Buffer.alloc(0)
    // The trainer confirms the written command first, and then sends the answer as a notification.
    setImmediate(() => this.notify(fitnessMachine, controlPoint, Buffer.concat([Buffer.from([0x80, value[0] ?? 0, answer]), speeds]), from))
  }

  #obey(value: Buffer, from: Central): { text: string; answer: Result } {
    const code = value[0]
    const parameter = value.subarray(1)
    if (code === 0x00) {
      const isFree = !this.world.refuses && (this.controller ?? from) === from
      if (isFree) this.controller = from
      return { text: 'control', answer: isFree ? result.success : result.failed }
    }
    const command = commands[code!]
    const does = command?.(parameter)
    if (!does) return { text: `command ${value.toString('hex')}`, answer: command ? result.invalidParameter : result.notSupported }
    const { text, load } = does
    if (this.controller !== from) return { text, answer: result.notPermitted }
    if (load) this.world.rider.load = load
    if (code === 0x01) this.controller = undefined
    if (code === 0x13) this.#spinDown(parameter[0] === 1)
    else this.notify(fitnessMachine, status, Buffer.concat([Buffer.from([does.status]), parameter]))
    return { text, answer: result.success }
  }
}

/** Lowest speed in km/h from which the trainer can be calibrated, by letting its wheel roll on. */
const spinDownSpeed = 30

/** The lowest and the highest speed from which the trainer can be calibrated, in hundredths of km/h. */
const spinDownSpeeds = numbers([2, spinDownSpeed * 100], [2, 3600])

/**
 * Functions that decode commands to the trainer, by the command's number. They also return the status that the trainer then reports, or
 * undefined if the command is invalid.
 */
const commands: Record<number, (parameter: Buffer) => { text: string; status: number; load?: Load } | undefined> = {
  1: () => ({ text: 'reset', status: 0x01, load: { watts: 150 } }),
  4(parameter) {
    // The command for a resistance has one byte in the first edition of the Bluetooth standard, and two in later ones.
    const level = parameter.length === 1 ? parameter[0]! : parameter.length === 2 ? parameter.readInt16LE() : -1
    if (level < 0 || level > maximumResistance) return
    return { text: `resistance ${level / 10} of ${maximumResistance / 10}`, status: 0x07, load: { resistance: level / maximumResistance } }
  },
  5(parameter) {
    const watts = parameter.length === 2 ? parameter.readInt16LE() : -1
    if (watts < 0 || watts > maximumWatts) return
    return { text: `${watts} W`, status: 0x08, load: { watts } }
  },
  7: () => ({ text: 'start', status: 0x04 }),
  19: ([what]) => (what === 1 || what === 2 ? { text: what === 1 ? 'spin-down' : 'no spin-down', status: 0x14 } : undefined),
  8: (parameter) => ([1, 2].includes(parameter[0]!) ? { text: parameter[0] === 1 ? 'stop' : 'pause', status: 0x02 } : undefined),
}
