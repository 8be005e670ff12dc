import { BluetoothDevice, deviceInformation, measured } from '../bluetooth-device'
import type { Readings } from '../link'
import { speedCadenceMeasurement } from '../measurements'
import { numbers } from '../numbers'
import type { Ride } from '../rider'

export class HeartRateStrap extends BluetoothDevice {
  readonly id = 'c00000001201'
  readonly name = 'strap'
  readonly kind = 'heartRate'
  readonly localName = 'Strap 1201'
  readonly advertised = ['180d']
  readonly services = {
    '180d': {
      // The first byte says that the heart rate takes one byte, and that the strap has contact with the skin.
      '2a37': measured(1000, () => Buffer.from([0b110, Math.round(this.world.rider.ride().heartRate)])),
    },
    '180f': { '2a19': { ...measured(60_000, () => Buffer.from([85])), properties: ['read' as const, 'notify' as const] } },
    ...deviceInformation('Strap', '1201'),
  }

  readings({ heartRate }: Ride): Readings {
    return { heartRate, battery: 0.85 }
  }
}

/** A simulated heart rate strap that also measures a runner's steps or a rider's cadence, and the time between heart beats. */
export class CadenceStrap extends BluetoothDevice {
  readonly id = 'c00000001202'
  readonly name = 'cadence-strap'
  readonly kind = 'heartRate'
  readonly localName = 'Strap 1202'
  readonly advertised = ['180d', '1816']
  readonly services = {
    '180d': {
      '2a37': measured(1000, () => {
        const { heartRate } = this.world.rider.ride()
        return numbers([1, 0b10110], [1, heartRate], [2, (60 / heartRate) * 1024])
      }),
    },
    '1816': { '2a5b': measured(1000, () => speedCadenceMeasurement({ crank: this.world.rider.ride().crank })) },
    ...deviceInformation('Strap', '1202'),
  }

  readings({ heartRate, cadence }: Ride): Readings {
    return { heartRate, cadence }
  }
}
