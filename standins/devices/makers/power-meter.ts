import { type AntDevice, manufacturer } from '../ant-device'
import type { World } from '../device'
import type { Readings } from '../link'
import type { Ride } from '../rider'

/** Measures at the crank, where there's more power than the trainer sees at the wheel. */
export class PowerMeter implements AntDevice {
  readonly id = 'ant-11-12345'
  readonly name = 'power-meter'
  readonly road = 'ant'
  readonly kind = 'power'
  readonly channel = { deviceNumber: 12345, deviceType: 11, transmissionType: 5, period: 8182 }
  /** Pages that were asked for go first. */
  readonly #asked: Buffer[] = []
  #sent = 0
  #events = 0
  #accumulated = 0

  constructor(private readonly world: World) {}

  readings({ power, cadence }: Ride): Readings {
    return { power: power * 1.04, cadence, battery: 0.75 }
  }

  nextPage() {
    const asked = this.#asked.shift()
    if (asked) return asked
    // Each of the pages about itself at least every 30 s.
    const background = this.#sent++ % 30 === 29 && Object.values(aboutItself)[Math.floor(this.#sent / 30) % 3]
    return background || this.#power()
  }

  take(page: Buffer) {
    // A request: how often to send which page. Bit 7 of the count asks for an acknowledgement, which changes nothing here.
    const [kind, , , , , count, number] = page
    const answer = kind === 0x46 ? aboutItself[number!] : undefined
    this.world.report(this.name, answer ? `asked for page ${number}` : `unknown page ${page.toString('hex')}`)
    if (answer) this.#asked.push(...Array(Math.max(1, count! & 0x7f)).fill(answer))
  }

  #power() {
    const { power, cadence, crank } = this.world.rider.ride()
    const watts = Math.round(power * 1.04)
    // A sum over the turns of the crank, so that a lost page loses no power.
    this.#accumulated = (this.#accumulated + watts * (crank.count - this.#events)) % 0x10000
    this.#events = crank.count
    const page = Buffer.from([0x10, crank.count % 0x100, 0xff, cadence, 0, 0, 0, 0])
    page.writeUInt16LE(this.#accumulated, 4)
    page.writeUInt16LE(watts, 6)
    return page
  }
}

const aboutItself: Record<number, Buffer> = {
  // Hardware 1, maker, model 1.
  80: Buffer.from([0x50, 0xff, 0xff, 1, manufacturer, 0, 1, 0]),
  // Software 1.0, serial number 12345.
  81: Buffer.from([0x51, 0xff, 0xff, 10, 0x39, 0x30, 0, 0]),
  // A good battery of 3 V.
  82: Buffer.from([0x52, 0xff, 0xff, 0, 0, 0, 0, 0x23]),
}
