import { BluetoothDevice, deviceInformation, measured } from '../bluetooth-device'
import type { Readings } from '../link'
import type { Ride } from '../rider'

export class HeartRateStrap extends BluetoothDevice {
  readonly id = 'c00000001201'
  readonly name = 'strap'
  readonly kind = 'heartRate'
  readonly localName = 'Strap 1201'
  readonly advertised = ['180d']
  readonly services = {
    '180d': {
      // One byte for the rate; the strap feels the skin.
      '2a37': measured(1000, () => Buffer.from([0b110, Math.round(this.world.rider.ride().heartRate)])),
    },
    '180f': { '2a19': { ...measured(60_000, () => Buffer.from([85])), properties: ['read' as const, 'notify' as const] } },
    ...deviceInformation('Strap', '1201'),
  }

  readings({ heartRate }: Ride): Readings {
    return { heartRate, battery: 0.85 }
  }
}
