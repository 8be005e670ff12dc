import { type Central, measured } from '../bluetooth-device'
import { carryOut, type World } from '../device'
import { powerMeasurement } from '../measurements'
import { fitnessMachine, StandardTrainer } from './standard-trainer'
import { controlPoint, cyclingPower, wahooAnswer, wahooCommand } from './wahoo-trainers'

const otherApplication: Central = { notified() {}, dropped() {} }

/**
 * A simulated trainer that accepts its maker's own commands, but refuses those of the standard Bluetooth service, as if another application
 * controlled it there.
 */
export class SharedKickr extends StandardTrainer {
  override readonly id = 'c00000005a41'
  override readonly name = 'shared-kickr'
  override readonly localName = 'Wahoo KICKR 5A41'
  override readonly advertised = [cyclingPower, fitnessMachine]

  constructor(world: World) {
    super(world)
    this.controller = otherApplication
    this.services[cyclingPower] = {
      '2a63': measured(500, () => {
        const { power, wheel, crank } = world.rider.ride()
        return powerMeasurement(power, { wheel, crank })
      }),
      [controlPoint]: { properties: ['write', 'notify'], write: (bytes, from) => this.#command(bytes, from) },
    }
  }

  #command(bytes: Buffer, from: Central) {
    this.expectListener(from, cyclingPower, controlPoint)
    const isDone = carryOut(this.world, this.name, wahooCommand(bytes), bytes)
    // The trainer confirms the written command first, and then sends the answer as a notification.
    setImmediate(() => this.notify(cyclingPower, controlPoint, wahooAnswer(bytes[0] ?? 0, isDone)))
  }
}
