import { BluetoothDevice, type Characteristic, deviceInformation, measured } from '../bluetooth-device'
import { carryOut, type TrainerCommand } from '../device'
import type { Readings } from '../link'
import { powerMeasurement, rollerTurns, speedCadenceMeasurement } from '../measurements'
import type { Ride } from '../rider'

const service = '347b00017635408b89188ff3949ce592'
const controlPoint = '347b00107635408b89188ff3949ce592'

/** A simulated trainer that counts the turns of its roller, which is smaller than the wheel. */
export class EliteTrainer extends BluetoothDevice {
  readonly id = 'c00000000e02'
  readonly name = 'elite'
  readonly kind = 'trainer'
  /** The trainer's Bluetooth name, from which applications know the size of the roller. */
  readonly localName = 'TM'
  readonly advertised = [service]
  readonly services: Record<string, Record<string, Characteristic>> = {
    [service]: { [controlPoint]: { properties: ['write'], write: (bytes) => this.#command(bytes) } },
    '1818': {
      '2a63': measured(500, () => {
        const ride = this.world.rider.ride()
        return powerMeasurement(ride.power, { wheel: rollerTurns(ride, 17.6) })
      }),
    },
    '1816': { '2a5b': measured(1000, () => speedCadenceMeasurement({ crank: this.world.rider.ride().crank })) },
    ...deviceInformation('TM', '1'),
  }

  readings({ power, cadence, speed }: Ride): Readings {
    return { power, cadence, speed }
  }

  #command(bytes: Buffer) {
    // The trainer's protocol has no answer for a refused command, so writing the command fails instead.
    if (!carryOut(this.world, this.name, understand(bytes), bytes)) throw new Error('Write not permitted')
  }
}

function understand(bytes: Buffer): TrainerCommand | undefined {
  if (bytes[0] === 0 && bytes.length === 3) {
    const watts = bytes.readUInt16LE(1)
    return { text: `${watts} W`, load: { watts } }
  }
  if (bytes[0] !== 1 || bytes.length !== 2 || bytes[1]! > 200) return
  return { text: `resistance ${bytes[1]! / 2} %`, load: { resistance: bytes[1]! / 200 } }
}

/** A simulated trainer that only measures power and has no brake to control. */
export class EliteKura extends BluetoothDevice {
  readonly id = 'c00000000e03'
  readonly name = 'elite-kura'
  readonly kind = 'power'
  readonly localName = 'KU'
  readonly advertised = [service]
  readonly services: Record<string, Record<string, Characteristic>> = {
    [service]: {},
    '1818': { '2a63': measured(500, () => powerMeasurement(this.world.rider.ride().power, {})) },
    '1816': {
      '2a5b': measured(1000, () => {
        const ride = this.world.rider.ride()
        return speedCadenceMeasurement({ wheel: rollerTurns(ride, 3.43), crank: ride.crank })
      }),
    },
    ...deviceInformation('KU', '1'),
  }

  readings({ power, cadence, speed }: Ride): Readings {
    return { power, cadence, speed }
  }
}
