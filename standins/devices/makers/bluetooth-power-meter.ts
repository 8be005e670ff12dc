import { BluetoothDevice, type Characteristic, deviceInformation, measured, readable } from '../bluetooth-device'
import type { Readings } from '../link'
import { powerMeasurement } from '../measurements'
import { numbers } from '../numbers'
import type { Ride } from '../rider'

const cyclingPower = '1818'
const controlPoint = '2a66'
const zeroOffset = 0x0c

/** A simulated power meter at the left crank that measures both legs. */
export class BluetoothPowerMeter extends BluetoothDevice {
  readonly id = 'c00000001818'
  readonly name = 'bluetooth-power-meter'
  readonly kind = 'power'
  readonly localName = 'Power 1818'
  readonly advertised = [cyclingPower]
  readonly services: Record<string, Record<string, Characteristic>> = {
    [cyclingPower]: {
      '2a63': measured(1000, () => {
        const { power, crank } = this.world.rider.ride()
        return powerMeasurement(power * 1.04, { crank })
      }),
      // Abilities that the power meter reports: it counts turns of the crank, and can be calibrated.
      '2a65': readable(numbers([4, (1 << 3) | (1 << 9)])),
      '2a5d': readable(numbers([1, 5])),
      [controlPoint]: { properties: ['write', 'indicate'], write: ([command]) => this.#command(command ?? 0) },
    },
    '180f': { '2a19': readable(numbers([1, 75])) },
    ...deviceInformation('Power', '1818'),
  }

  readings({ power, cadence }: Ride): Readings {
    return { power: power * 1.04, cadence, battery: 0.75 }
  }

  #command(command: number) {
    const isKnown = command === zeroOffset
    this.world.report(this.name, isKnown ? 'zero offset' : `unknown command ${command}`)
    const answer = isKnown ? numbers([1, 0x20], [1, command], [1, 1], [2, -100]) : numbers([1, 0x20], [1, command], [1, 2])
    this.later(isKnown ? 500 : 0, () => this.notify(cyclingPower, controlPoint, answer))
  }
}
