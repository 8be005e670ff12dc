import type { AntDevice } from '../ant-device'
import type { World } from '../device'
import { FitnessEquipment } from '../fitness-equipment'
import type { Readings } from '../link'
import type { Ride } from '../rider'

abstract class AntTrainer implements AntDevice {
  readonly id: AntDevice['id']
  readonly road = 'ant'
  readonly kind = 'trainer'
  readonly channel: AntDevice['channel']
  readonly #equipment: FitnessEquipment

  constructor(
    world: World,
    readonly name: string,
    number: number,
    manufacturer: number,
    model: number,
  ) {
    this.id = `ant-17-${number}`
    this.channel = { deviceNumber: number, deviceType: 17, transmissionType: 5, period: 8192 }
    this.#equipment = new FitnessEquipment(world, name, { manufacturer, model, serial: number })
  }

  readings({ power, cadence, speed }: Ride): Readings {
    return { power, cadence, speed }
  }

  nextPage() {
    return this.#equipment.nextPage()
  }

  take(page: Buffer) {
    this.#equipment.take(page)
  }
}

/** A simulated ANT+ trainer whose manufacturer number is known to applications. */
export class KnownAntTrainer extends AntTrainer {
  constructor(world: World) {
    super(world, 'ant-trainer', 4711, 32, 1)
  }
}

export class UnknownAntTrainer extends AntTrainer {
  constructor(world: World) {
    super(world, 'unknown-ant-trainer', 4712, 255, 1)
  }
}
