import { type AntDevice, manufacturer } from '../ant-device'
import type { World } from '../device'
import type { Readings } from '../link'
import { numbers } from '../numbers'
import type { Ride, Turns } from '../rider'

const calibrationFailed = 0xaf

/** A simulated ANT+ power meter. It measures nearer to the rider than the trainer does, where the power is higher. */
abstract class AntPowerMeter implements AntDevice {
  readonly id: AntDevice['id']
  readonly road = 'ant'
  readonly kind = 'power'
  readonly channel: AntDevice['channel']
  /** Messages that an application has asked the power meter for. They are sent before all others. */
  readonly #asked: Buffer[] = []
  #sent = 0
  #last: Turns = { count: 0, at: 0 }

  constructor(
    private readonly world: World,
    readonly name: string,
    private readonly number: number,
  ) {
    this.id = `ant-11-${number}`
    this.channel = { deviceNumber: number, deviceType: 11, transmissionType: 5, period: 8182 }
  }

  readings({ power, cadence }: Ride): Readings {
    return { power: power * 1.04, cadence, battery: 0.75 }
  }

  nextPage() {
    const asked = this.#asked.shift()
    if (asked) return asked
    // Every 30th message is one of three that describe the power meter itself, so that each of them is sent within 30 s.
    const background = this.#sent++ % 30 === 29 && this.#aboutItself(80 + (Math.floor(this.#sent / 30) % 3))
    if (background) return background
    const ride = this.world.rider.ride()
    const turns = this.turns(ride)
    const passed = { count: turns.count - this.#last.count, at: turns.at - this.#last.at }
    this.#last = turns
    return this.measure({ ...ride, power: ride.power * 1.04 }, turns, passed)
  }

  take(page: Buffer) {
    // This message asks the power meter to calibrate itself, which means to take the present force for zero.
    if (page[0] === 0x01 && page[1] === 0xaa) {
      const { refuses } = this.world
      this.world.report(this.name, refuses ? 'refuses zero offset' : 'zero offset')
      const answer = this.zeroOffset()
      if (refuses) answer[1] = calibrationFailed
      this.#asked.push(answer)
      return
    }
    // With this message an application asks for another one, and says how often to send it. Bit 7 of that number asks for a confirmation,
    // which changes nothing here.
    const [kind, , , , , count, number] = page
    const answer = kind === 0x46 ? this.#aboutItself(number!) : undefined
    this.world.report(this.name, answer ? `asked for page ${number}` : `unknown page ${page.toString('hex')}`)
    if (answer) this.#asked.push(...Array(Math.max(1, count! & 0x7f)).fill(answer))
  }

  /** Returns the turns of the part at which the power meter measures, which is the crank for most meters. */
  protected turns({ crank }: Ride) {
    return crank
  }

  /** Returns the message with the meter's measurement. @param passed Turns since the previous message, and the seconds that they took. */
  protected abstract measure(ride: Ride, turns: Turns, passed: Turns): Buffer

  protected zeroOffset() {
    return numbers([1, 0x01], [1, 0xac], [4, 0xffffffff], [2, -2])
  }

  #aboutItself(number: number) {
    const pages: Record<number, () => Buffer> = {
      // Message number 80 contains hardware revision 1, the manufacturer, and model number 1.
      80: () => numbers([1, 80], [2, 0xffff], [1, 1], [2, manufacturer], [2, 1]),
      // Message number 81 contains software version 1.0 and the serial number.
      81: () => numbers([1, 81], [2, 0xffff], [1, 10], [4, this.number]),
      // Message number 82 reports a good battery with 3 V.
      82: () => numbers([1, 82], [2, 0xffff], [4, 0], [1, 0x23]),
    }
    return pages[number]?.()
  }
}

export class PowerMeter extends AntPowerMeter {
  #accumulated = 0

  constructor(world: World) {
    super(world, 'power-meter', 12345)
  }

  protected measure({ power, cadence }: Ride, { count }: Turns, passed: Turns) {
    const watts = Math.round(power)
    // Sends the sum of the power values of all turns of the crank, so that no power is missing when a message gets lost.
    this.#accumulated += watts * passed.count
    return numbers([1, 0x10], [1, count], [1, 0xff], [1, cadence], [2, this.#accumulated], [2, watts])
  }
}

/** A simulated power meter that sends torque and the time of the turns, from which receivers compute the power. */
abstract class TorqueMeter extends AntPowerMeter {
  protected abstract readonly page: number
  #torque = 0

  protected measure({ power, cadence }: Ride, { count, at }: Turns, passed: Turns) {
    this.#torque += (power * passed.at) / (2 * Math.PI)
    return numbers([1, this.page], [1, count], [1, count], [1, cadence], [2, Math.floor(at * 2048)], [2, this.#torque * 32])
  }
}

export class WheelTorqueMeter extends TorqueMeter {
  protected readonly page = 0x11

  constructor(world: World) {
    super(world, 'wheel-torque-meter', 12346)
  }

  override readings(ride: Ride): Readings {
    return { ...super.readings(ride), speed: ride.speed }
  }

  protected override turns({ wheel }: Ride) {
    return wheel
  }
}

export class CrankTorqueMeter extends TorqueMeter {
  protected readonly page = 0x12

  constructor(world: World) {
    super(world, 'crank-torque-meter', 12347)
  }
}

/** The power meter sends torque as a frequency: that without torque in Hz, and its rise with each Nm. */
const restFrequency = 500
const slope = 20

/**
 * A simulated power meter that sends torque as a frequency. Receivers can compute the power only after they have asked which frequency
 * means no torque.
 */
export class TorqueFrequencyMeter extends AntPowerMeter {
  #ticks = 0

  constructor(world: World) {
    super(world, 'torque-frequency-meter', 12348)
  }

  protected measure({ power, cadence }: Ride, { count, at }: Turns, passed: Turns) {
    const torque = cadence > 0 ? power / ((cadence / 60) * 2 * Math.PI) : 0
    this.#ticks += (restFrequency + slope * torque) * passed.at
    const page = Buffer.from([0x20, count % 0x100, 0, 0, 0, 0, 0, 0])
    // The numbers in this message have their highest byte first, unlike those in all others.
    for (const [index, value] of [slope * 10, Math.floor(at * 2000), Math.round(this.#ticks)].entries()) {
      page.writeUInt16BE(value % 0x10000, 2 + 2 * index)
    }
    return page
  }

  protected override zeroOffset() {
    return Buffer.from([0x01, 0x10, 0x01, 0xff, 0xff, 0xff, restFrequency >> 8, restFrequency & 0xff])
  }
}
