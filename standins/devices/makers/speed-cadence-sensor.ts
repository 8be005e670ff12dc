import { BluetoothDevice, deviceInformation, measured, readable } from '../bluetooth-device'
import type { Readings } from '../link'
import { speedCadenceMeasurement } from '../measurements'
import type { Ride } from '../rider'

export class SpeedCadenceSensor extends BluetoothDevice {
  readonly id = 'c00000001816'
  readonly name = 'bluetooth-speed-cadence'
  readonly kind = 'speedCadence'
  readonly localName = 'Speed/Cadence 1816'
  readonly advertised = ['1816']
  readonly services = {
    '1816': {
      '2a5b': measured(1000, () => speedCadenceMeasurement(this.world.rider.ride())),
      // The sensor reports that it counts turns of both wheel and crank.
      '2a5c': readable(Buffer.from([3, 0])),
    },
    '180f': { '2a19': readable(Buffer.from([60])) },
    ...deviceInformation('Speed/Cadence', '1816'),
  }

  readings({ speed, cadence }: Ride): Readings {
    return { speed, cadence, battery: 0.6 }
  }
}
