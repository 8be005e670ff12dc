/*
 * Simulates a bike that measures power in one Bluetooth service and turns in another, both from
 * the shared rider.
 */
import { BluetoothDevice, deviceInformation, measured } from '../bluetooth-device'
import type { Readings } from '../link'
import { powerMeasurement, speedCadenceMeasurement } from '../measurements'
import type { Ride } from '../rider'

export class Wattbike extends BluetoothDevice {
  readonly id = 'c00000000b01'
  readonly name = 'wattbike'
  readonly kind = 'power'
  readonly localName = 'WattbikePM 0B01'
  readonly advertised = ['1818']
  readonly services = {
    '1818': { '2a63': measured(500, () => powerMeasurement(this.world.rider.ride().power, {})) },
    '1816': { '2a5b': measured(1000, () => speedCadenceMeasurement(this.world.rider.ride())) },
    ...deviceInformation('WattbikePM', '1'),
  }

  readings({ power, cadence, speed }: Ride): Readings {
    return { power, cadence, speed }
  }
}
