import { type Characteristic, deviceInformation, type Identity, measured, NamedDevice, readable } from '../bluetooth-device'
import { carryOut, type TrainerCommand, type World } from '../device'
import type { Readings } from '../link'
import { powerMeasurement } from '../measurements'
import { numbers } from '../numbers'
import type { Ride } from '../rider'
import { rollingTime } from '../spin-down'

export const cyclingPower = '1818'
export const controlPoint = 'a026e0050a7d4ab397faf1500f9feb8b'
const advancedFitnessMachine = 'a026ee0b0a7d4ab397faf1500f9feb8b'
const tiltPoint = 'a026e0370a7d4ab397faf1500f9feb8b'

const resistanceCommand = 0x40
export const spinDownCommand = 0x49

/** Functions that decode commands to the trainer, by the command's first byte. They return undefined if the command is invalid. */
const commands: Record<number, (parameter: Buffer) => TrainerCommand | undefined> = {
  // The number in this command is lower for a higher resistance.
  [resistanceCommand](parameter) {
    const resistance = parameter.length === 2 ? 1 - parameter.readUInt16LE() / 16_383 : -1
    return resistance < 0 ? undefined : { text: `resistance ${Math.round(resistance * 100)} %`, load: { resistance } }
  },
  65([level]) {
    return level === undefined || level > 9 ? undefined : { text: `level ${level}`, load: { resistance: level / 9 } }
  },
  66(parameter) {
    if (parameter.length !== 2) return
    const watts = parameter.readUInt16LE()
    return { text: `${watts} W`, load: { watts } }
  },
  [spinDownCommand]: () => ({ text: 'spin-down' }),
}

export const wahooCommand = (bytes: Buffer) => commands[bytes[0]!]?.(bytes.subarray(1))

export const wahooAnswer = (command: number, isDone: boolean) => Buffer.from([0x01, command, isDone ? 1 : 0, 0])

/**
 * Message with the result of a trainer's calibration: how many milliseconds the wheel rolled on, a temperature of 21 °C, and an offset of
 * 16. The temperature is sent in hundredths of a degree above -300 °C.
 */
export const wahooSpinDown = (seconds: number) => numbers([1, 0x5a], [2, Math.min(0xffff, seconds * 1000)], [2, 32_100], [2, 16])

interface About extends Identity {
  /** Numbers of the commands that this trainer doesn't know. */
  lacks?: number[]
  isBlindToCadence?: true
  tilts?: true
}

/** A simulated trainer with the standard Bluetooth service for power, to which its maker has added commands. */
abstract class WahooTrainer extends NamedDevice<About> {
  readonly kind = 'trainer'
  readonly advertised = [cyclingPower]
  readonly services: Record<string, Record<string, Characteristic>> = {
    [cyclingPower]: {
      '2a63': measured(500, () => {
        const { power, wheel, crank } = this.world.rider.ride()
        return powerMeasurement(power, this.about.isBlindToCadence ? { wheel } : { wheel, crank })
      }),
      '2a65': readable(numbers([4, (1 << 2) | (this.about.isBlindToCadence ? 0 : 1 << 3)])),
      [controlPoint]: { properties: ['write', 'notify'], write: (bytes) => this.#command(bytes) },
    },
    ...(this.about.tilts && {
      [advancedFitnessMachine]: { [tiltPoint]: { properties: ['write'], write: (bytes: Buffer) => this.#tilt(bytes) } },
    }),
    ...deviceInformation(this.localName, '1'),
  }

  readings({ power, cadence, speed }: Ride): Readings {
    return this.about.isBlindToCadence ? { power, speed } : { power, cadence, speed }
  }

  #command(bytes: Buffer) {
    const code = bytes[0] ?? 0
    const isDone = carryOut(this.world, this.name, this.about.lacks?.includes(code) ? undefined : wahooCommand(bytes), bytes)
    // The trainer confirms the written command first, and then sends the answer as a notification.
    setImmediate(() => this.notify(cyclingPower, controlPoint, wahooAnswer(code, isDone)))
    const result = wahooSpinDown(rollingTime / 1000)
    if (isDone && code === spinDownCommand) this.later(rollingTime, () => this.notify(cyclingPower, controlPoint, result))
  }

  #tilt(bytes: Buffer) {
    const isTilt = bytes[0] === 0x66 && bytes.length === 3 && bytes.readUInt16LE(1) <= 1900
    carryOut(this.world, this.name, isTilt ? { text: `tilt ${bytes.readUInt16LE(1) / 100} %` } : undefined, bytes)
  }
}

export class Kickr extends WahooTrainer {
  constructor(world: World) {
    super(world, { id: 'c00000005a40', name: 'kickr', localName: 'Wahoo KICKR 5A40', tilts: true })
  }
}

export class KickrBike extends WahooTrainer {
  constructor(world: World) {
    super(world, { id: 'c00000000a1b', name: 'kickr-bike', localName: 'KICKR BIKE 0A1B', tilts: true, lacks: [resistanceCommand] })
  }
}

/** Simulated bike rollers with a motor. They can't be calibrated. */
export class Emotion extends WahooTrainer {
  constructor(world: World) {
    super(world, { id: 'c00000000e01', name: 'emotion', localName: 'E-Motion 0E01', isBlindToCadence: true, lacks: [spinDownCommand] })
  }
}

export class OneUpUsa extends WahooTrainer {
  constructor(world: World) {
    super(world, { id: 'c00000001001', name: '1upusa', localName: '1UpUSA 1001' })
  }
}
