import { type Characteristic, deviceInformation, type Identity, measured, NamedDevice } from '../bluetooth-device'
import { carryOut, type TrainerCommand, type World } from '../device'
import type { Readings } from '../link'
import { powerMeasurement } from '../measurements'
import { numbers } from '../numbers'
import type { Ride } from '../rider'
import { rollingTime } from '../spin-down'

const service = 'c0f4013aa8374165bab9654ef70747c6'
const controlPoint = 'ca31a533a8584dc7a650fdeb6dad4c14'

const mode = { alone: 0, power: 1, slope: 2, warmUp: 4, rollDown: 5 } as const
const state = { okay: 0, inProcess: 4, passed: 5, failed: 6 } as const

interface About extends Identity {
  /** True for the maker's first trainer, which measures no cadence and can be calibrated without a warm-up. */
  isFirst?: true
}

abstract class CycleOps extends NamedDevice<About> {
  readonly kind = 'trainer'
  readonly advertised = [service, '1818']
  readonly services: Record<string, Record<string, Characteristic>> = {
    [service]: { [controlPoint]: { properties: ['write', 'notify'], write: (bytes) => this.#command(bytes) } },
    '1818': {
      '2a63': measured(500, () => {
        const { power, wheel, crank } = this.world.rider.ride()
        return powerMeasurement(power, this.about.isFirst ? { wheel } : { wheel, crank })
      }),
    },
    ...deviceInformation(this.localName, '1'),
  }
  #isWarm = false

  readings({ power, cadence, speed }: Ride): Readings {
    return this.about.isFirst ? { power, speed } : { power, cadence, speed }
  }

  #command(bytes: Buffer) {
    const isCommand = bytes.length === 10 && bytes.readUInt16LE() === 0x1000
    const isDone = carryOut(this.world, this.name, isCommand ? commands[bytes[2]!]?.(bytes) : undefined, bytes)
    // The trainer's protocol has no answer for a refused command, so writing the command fails instead.
    if (!isDone) throw new Error('Write not permitted')
    this.later()
    const tell = (kind: number, ...rest: Parameters<typeof numbers>) =>
      this.notify(service, controlPoint, numbers([4, 0x10_00_00_01 + kind * 0x10000], ...rest))
    if (bytes[2] === mode.warmUp) {
      setImmediate(() => tell(0, [1, state.inProcess], [5, 0]))
      this.later(rollingTime / 2, () => {
        this.#isWarm = true
        tell(5, [1, state.okay], [5, 0])
      })
    }
    if (bytes[2] === mode.alone) this.#isWarm = false
    const isReady = this.#isWarm || this.about.isFirst
    if (bytes[2] === mode.rollDown) {
      this.later(rollingTime, () => tell(9, [2, rollingTime], [3, 0], [1, isReady ? state.passed : state.failed]))
    }
  }
}

/** Decoders of commands by mode. */
const commands: Record<number, (bytes: Buffer) => TrainerCommand | undefined> = {
  // This command ends the trainer's target. The load stays unchanged, as the simulated rider may still have a target on another trainer.
  [mode.alone]: () => ({ text: 'no target' }),
  [mode.power](bytes) {
    const watts = bytes.readUInt16LE(3)
    return { text: `${watts} W`, load: { watts } }
  },
  [mode.slope](bytes) {
    const level = bytes.readUInt16LE(5) / 10
    return level > 9 ? undefined : { text: `level ${level}`, load: { resistance: level / 9 } }
  },
  [mode.warmUp]: () => ({ text: 'warm-up' }),
  [mode.rollDown]: () => ({ text: 'spin-down' }),
}

export class PowerBeam extends CycleOps {
  constructor(world: World) {
    super(world, { id: 'c00000000c01', name: 'powerbeam', localName: 'PowerBeam 0C01', isFirst: true })
  }
}

export class Magnus extends CycleOps {
  constructor(world: World) {
    super(world, { id: 'c00000000c02', name: 'magnus', localName: 'Magnus 0C02' })
  }
}

export class Hammer extends CycleOps {
  constructor(world: World) {
    super(world, { id: 'c00000000c03', name: 'hammer', localName: 'Hammer 0C03' })
  }
}
