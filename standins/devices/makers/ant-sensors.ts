import { type AntDevice, manufacturer } from '../ant-device'
import type { World } from '../device'
import type { DeviceKind, Readings } from '../link'
import { numbers } from '../numbers'
import type { Ride, Turns } from '../rider'

interface About {
  name: string
  kind: DeviceKind
  number: number
  type: number
  period: number
}

abstract class AntSensor implements AntDevice {
  readonly road = 'ant'
  readonly id: AntDevice['id']
  readonly name: string
  readonly kind: DeviceKind
  readonly channel: AntDevice['channel']

  constructor(
    protected readonly world: World,
    { name, kind, number, type, period }: About,
  ) {
    this.id = `ant-${type}-${number}`
    this.name = name
    this.kind = kind
    this.channel = { deviceNumber: number, deviceType: type, transmissionType: 1, period }
  }

  abstract readings(ride: Ride): Readings
  abstract nextPage(): Buffer

  take(page: Buffer) {
    this.world.report(this.name, `unknown page ${page.toString('hex')}`)
  }
}

/**
 * A simulated ANT+ sensor that sends its measurement in every message of eight bytes. In 4 of each 65 messages, the other bytes tell
 * something about the sensor, such as its battery.
 */
abstract class NumberedSensor extends AntSensor {
  #sent = 0
  /** First bytes of messages that contain only the sensor's measurement. */
  protected readonly plain: number[] = [0, 0xff, 0xff, 0xff]
  protected readonly aboutItself = [
    // Message number 2 about the sensor: manufacturer number, and the upper half of the serial number.
    [2, manufacturer, 0, 0],
    // Message number 3 about the sensor: hardware revision 1, software revision 1, model number 1.
    [3, 1, 1, 1],
    // Message number 4 about the sensor: the battery is good and has 3 V.
    [4, 0xff, 0, 0x23],
  ]

  nextPage() {
    const sent = this.#sent++
    const [number, ...rest] = sent % 65 < 4 ? this.aboutItself[Math.floor(sent / 65) % this.aboutItself.length]! : this.plain
    // The highest bit changes with every fourth message. That tells receivers that the other bits of this byte are the message's number.
    return Buffer.concat([Buffer.from([number! | (sent & 4 ? 0x80 : 0), ...rest]), this.measure(this.world.rider.ride())])
  }

  protected abstract measure(ride: Ride): Buffer
}

const timeAndCount = ({ count, at }: Turns) => numbers([2, Math.floor(at * 1024)], [2, count])

export class CadenceSensor extends NumberedSensor {
  constructor(world: World) {
    super(world, { name: 'cadence-sensor', kind: 'cadence', number: 23456, type: 122, period: 8102 })
  }

  readings({ cadence }: Ride): Readings {
    return { cadence, battery: 0.75 }
  }

  protected measure({ crank }: Ride) {
    return timeAndCount(crank)
  }
}

export class SpeedSensor extends NumberedSensor {
  constructor(world: World) {
    super(world, { name: 'speed-sensor', kind: 'speed', number: 23457, type: 123, period: 8118 })
  }

  readings({ speed }: Ride): Readings {
    return { speed, battery: 0.75 }
  }

  protected measure({ wheel }: Ride) {
    return timeAndCount(wheel)
  }
}

/** A simulated ANT+ sensor for speed and cadence. Its messages have no numbers, as the turns of wheel and crank fill all eight bytes. */
export class AntSpeedCadenceSensor extends AntSensor {
  constructor(world: World) {
    super(world, { name: 'speed-cadence', kind: 'speedCadence', number: 23458, type: 121, period: 8086 })
  }

  readings({ speed, cadence }: Ride): Readings {
    return { speed, cadence }
  }

  nextPage() {
    const { crank, wheel } = this.world.rider.ride()
    return Buffer.concat([timeAndCount(crank), timeAndCount(wheel)])
  }
}

export class AntStrap extends NumberedSensor {
  protected override readonly plain = [4, 0xff, 0xff, 0xff]
  protected override readonly aboutItself = [
    [2, manufacturer, 0, 0],
    [3, 1, 1, 1],
    // Message number 7 about the sensor: the battery is at 80 %, good, and has 3 V.
    [7, 80, 0, 0x23],
  ]

  constructor(world: World) {
    super(world, { name: 'ant-strap', kind: 'heartRate', number: 23459, type: 120, period: 8070 })
  }

  readings({ heartRate }: Ride): Readings {
    return { heartRate, battery: 0.8 }
  }

  protected measure({ heart, heartRate }: Ride) {
    return numbers([2, Math.floor(heart.at * 1024)], [1, heart.count], [1, heartRate])
  }
}
