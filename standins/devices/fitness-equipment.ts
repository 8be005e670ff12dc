import { carryOut, type TrainerCommand, type World } from './device'
import { numbers } from './numbers'
import { rollingTime } from './spin-down'

export interface EquipmentMaker {
  manufacturer: number
  model: number
  serial: number
  /** True for a trainer that asks applications for the rider's weight. */
  asksForRider?: true
}

const bits = { spinDown: 0x80, zeroOffset: 0x40 }
const inUse = 0x30

/** A simulated trainer that uses the ANT+ protocol for fitness equipment, over ANT+ or Bluetooth. Each message has eight bytes. */
export class FitnessEquipment {
  /** Messages that an application has asked the trainer for. They are sent before all others. */
  readonly #asked: Buffer[] = []
  #sent = 0
  #knowsRider = false
  #lastCommand = Buffer.from([0x47, 0xff, 0, 0xff, 0xff, 0xff, 0xff, 0xff])
  #commands = 0
  /** The trainer's calibration in progress: which values it measures, and when it ends. */
  #calibration?: { wanted: number; until: number }

  constructor(
    private readonly world: World,
    private readonly name: string,
    private readonly maker: EquipmentMaker,
  ) {}

  nextPage(): Buffer {
    const asked = this.#asked.shift()
    if (asked && !this.world.isMute) return asked
    const sent = this.#sent++
    if (this.#calibration && !this.world.isMute && sent % 2 === 0) return this.#measure(this.#calibration)
    // After 64 other messages, the trainer sends two with its maker and model.
    if (sent % 66 > 63) return this.#aboutItself(sent % 66 === 64 ? 80 : 81)!
    return sent % 4 < 2 ? this.#general() : this.#trainer()
  }

  take(page: Buffer) {
    if (page[0] === 0x46) {
      const [, , , , , count, number] = page
      const answer = this.#aboutItself(number!)
      this.world.report(this.name, answer ? `asked for page ${number}` : `unknown page ${page.toString('hex')}`)
      if (answer) this.#asked.push(...Array(Math.max(1, count! & 0x7f)).fill(answer))
      return
    }
    const isDone = carryOut(this.world, this.name, commands[page[0]!]?.(page), page)
    if (page[0] === 0x01) return this.#calibrate(isDone ? page[1]! & 0xc0 : 0, isDone)
    if (isDone && page[0] === 0x37) this.#knowsRider = true
    this.#lastCommand = Buffer.concat([Buffer.from([0x47, page[0]!, this.#commands++ & 0xff, isDone ? 0 : 1]), page.subarray(4)])
  }

  #calibrate(wanted: number, isDone: boolean) {
    this.#calibration = wanted ? { wanted, until: performance.now() + rollingTime } : undefined
    if (!isDone) this.#asked.push(Buffer.from([0x01, 0, 0xff, 0xff, 0xff, 0xff, 0xff, 0xff]))
  }

  #measure({ wanted, until }: { wanted: number; until: number }) {
    // Fixed values in the message about a calibration: 21 °C, and a target speed of 8.5 m/s.
    if (performance.now() < until) return numbers([1, 0x02], [1, wanted], [1, 0], [1, 92], [2, 8500], [2, rollingTime])
    this.#calibration = undefined
    const offset = wanted & bits.zeroOffset ? 16 : 0xffff
    return numbers([1, 0x01], [1, wanted], [1, 0xff], [1, 92], [2, offset], [2, wanted & bits.spinDown ? rollingTime : 0xffff])
  }

  #general() {
    const { speed, wheel } = this.world.rider.ride()
    const time = performance.now() / 250
    // In this message, type 25 means a trainer. Its flags say that the speed is real and that there's no heart rate.
    return numbers([1, 0x10], [1, 25], [1, Math.floor(time)], [1, wheel.count * 2.096], [2, speed / 0.0036], [1, 0xff], [1, inUse])
  }

  #trainer() {
    const { power, cadence } = this.world.rider.ride()
    const watts = Math.round(power)
    const asks = this.maker.asksForRider && !this.#knowsRider ? 0x40 : 0
    // This message also has a field for the sum of all power values, which the simulated trainer leaves at 0.
    return numbers([1, 0x19], [1, this.#sent], [1, cadence], [2, 0], [1, watts & 0xff], [1, (watts >> 8) | asks], [1, inUse])
  }

  #aboutItself(number: number) {
    const { manufacturer, model, serial } = this.maker
    const pages: Record<number, () => Buffer> = {
      // This message tells what the trainer can do: a maximum resistance of 200 N, and targets for resistance and power.
      54: () => numbers([1, 54], [4, 0xffffffff], [2, 200], [1, 3]),
      71: () => this.#lastCommand,
      // Message number 80 contains hardware revision 1, the trainer's manufacturer and model.
      80: () => numbers([1, 80], [2, 0xffff], [1, 1], [2, manufacturer], [2, model]),
      // Message number 81 contains software version 1.0 and the trainer's serial number.
      81: () => numbers([1, 81], [1, 0xff], [1, 0xff], [1, 10], [4, serial]),
    }
    return pages[number]?.()
  }
}

/** Functions that decode commands to the trainer, by the number with which the command begins. */
const commands: Record<number, (page: Buffer) => TrainerCommand | undefined> = {
  1(page) {
    const parts = [page[1]! & bits.spinDown && 'spin-down', page[1]! & bits.zeroOffset && 'zero offset'].filter(Boolean)
    return { text: parts.join(' and ') || 'no spin-down' }
  },
  48(page) {
    const halfPercents = page[7]!
    return halfPercents > 200 ? undefined : { text: `resistance ${halfPercents / 2} %`, load: { resistance: halfPercents / 200 } }
  },
  49(page) {
    const watts = page.readUInt16LE(6) / 4
    return { text: `${watts} W`, load: { watts } }
  },
  55: (page) => ({ text: `rider ${page.readUInt16LE(1) / 100} kg` }),
}
