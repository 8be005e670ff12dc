import { type AntDevice, manufacturer } from '../ant-device'
import type { World } from '../device'
import type { Readings } from '../link'
import type { Ride } from '../rider'

export class CadenceSensor implements AntDevice {
  readonly id = 'ant-122-23456'
  readonly name = 'cadence-sensor'
  readonly road = 'ant'
  readonly kind = 'cadence'
  readonly channel = { deviceNumber: 23456, deviceType: 122, transmissionType: 1, period: 8102 }
  #sent = 0

  constructor(private readonly world: World) {}

  readings({ cadence }: Ride): Readings {
    return { cadence, battery: 0.75 }
  }

  /** The measurement is in every page. Of 65 pages, four in a row also tell something about the sensor. */
  nextPage() {
    const { crank } = this.world.rider.ride()
    const sent = this.#sent++
    const page = Buffer.alloc(8)
    page.set(sent % 65 < 4 ? aboutItself[Math.floor(sent / 65) % aboutItself.length]! : [0, 0xff, 0xff, 0xff])
    // The highest bit changes with every fourth page: by it receivers know that the rest is the page's number.
    if (sent & 4) page[0]! |= 0x80
    page.writeUInt16LE(Math.floor(crank.at * 1024) % 0x10000, 4)
    page.writeUInt16LE(crank.count % 0x10000, 6)
    return page
  }

  take(page: Buffer) {
    this.world.report(this.name, `unknown page ${page.toString('hex')}`)
  }
}

const aboutItself = [
  // Maker, and the upper half of the serial number.
  [2, manufacturer, 0, 0],
  // Hardware 1, software 1, model 1.
  [3, 1, 1, 1],
  // A good battery of 3 V.
  [4, 0xff, 0, 0x23],
]
