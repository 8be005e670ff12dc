import { BluetoothDevice, type Characteristic, deviceInformation, measured } from '../bluetooth-device'
import { FitnessEquipment } from '../fitness-equipment'
import type { Readings } from '../link'
import { speedCadenceMeasurement } from '../measurements'
import type { Ride } from '../rider'

const service = '6e40fec1b5a3f393e0a9e50e24dcca9e'
const fromTrainer = '6e40fec2b5a3f393e0a9e50e24dcca9e'
const toTrainer = '6e40fec3b5a3f393e0a9e50e24dcca9e'

/** A simulated trainer that packs messages of the ANT+ protocol into Bluetooth values. */
export class Tacx extends BluetoothDevice {
  readonly id = 'c00000002900'
  readonly name = 'tacx'
  readonly kind = 'trainer'
  readonly localName = 'Tacx Flux 2900'
  readonly advertised = [service]
  readonly #equipment = new FitnessEquipment(this.world, this.name, { manufacturer: 89, model: 2900, serial: 2900, asksForRider: true })
  readonly services: Record<string, Record<string, Characteristic>> = {
    [service]: {
      [fromTrainer]: measured(250, () => message(0x4e, this.#equipment.nextPage())),
      [toTrainer]: { properties: ['write', 'writeWithoutResponse'], write: (bytes) => this.#take(bytes) },
    },
    '1816': { '2a5b': measured(1000, () => speedCadenceMeasurement(this.world.rider.ride())) },
    ...deviceInformation('Flux', '2900'),
  }

  readings({ power, cadence, speed }: Ride): Readings {
    return { power, cadence, speed }
  }

  #take(bytes: Buffer) {
    const page = bytes.subarray(4, 12)
    // Ignores a message with a wrong checksum, as a trainer does over ANT+.
    if (bytes.length === 13 && message(bytes[2]!, page).equals(bytes)) this.#equipment.take(page)
    else this.world.report(this.name, `ignores ${bytes.toString('hex')}`)
  }
}

function message(id: number, page: Buffer) {
  const bytes = Buffer.from([0xa4, 9, id, 5, ...page])
  return Buffer.concat([bytes, Buffer.from([bytes.reduce((sum, byte) => sum ^ byte)])])
}
