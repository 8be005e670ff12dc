import { BluetoothDevice, type Characteristic, deviceInformation, measured, readable } from '../bluetooth-device'
import type { Readings } from '../link'
import { numbers } from '../numbers'
import type { Ride } from '../rider'
import { rollingTime } from '../spin-down'

const service = 'e9410100b434446bb5cc36592fc4c724'
const records = 'e9410101b434446bb5cc36592fc4c724'
const controlPoint = 'e9410102b434446bb5cc36592fc4c724'

/**
 * The id that the trainer reports also tells how its commands begin: bytes 3 and 5 of the id choose the first two bytes of each command.
 */
const systemId = Buffer.from([0x11, 0x22, 0x33, 0x08, 0x55, 0x0a])
const key = [systemId[systemId[3]! % 6]!, systemId[systemId[5]! % 6]!]
const startCommand = 3
const stopCommand = 4

const state = { normal: 0, ready: 2, rolling: 3 } as const
const result = { none: 0, success: 1, notSupported: 2, invalid: 3 } as const

const ticksPerSecond = 32_768
/** Speed in km/h at which the roller turns once in each tick of the trainer's clock. At lower speeds a turn takes more ticks. */
const speedAtTick = 19_974.826517

/** A simulated trainer without a motor: its resistance grows with the speed. It counts the turns of its roller. */
export class InRide extends BluetoothDevice {
  readonly id = 'c00000000a01'
  readonly name = 'inride'
  readonly kind = 'trainer'
  readonly localName = 'inRide 0A01'
  readonly advertised = [service]
  readonly services: Record<string, Record<string, Characteristic>> = {
    [service]: {
      [records]: measured(250, () => this.#record()),
      [controlPoint]: { properties: ['write'], write: (bytes) => this.#command(bytes) },
    },
    '180a': { ...deviceInformation('inRide', '1')['180a'], '2a23': readable(systemId) },
  }
  #sent = 0
  #result: number = result.none
  #rollsSince?: number

  readings({ cadence, speed }: Ride): Readings {
    return { power: cadence > 0 ? powerAt(speed) : 0, cadence, speed }
  }

  #command(bytes: Buffer) {
    const isKeyRight = bytes.length >= 3 && bytes[0] === key[0] && bytes[1] === key[1]
    const isKnown = bytes[2] === startCommand || bytes[2] === stopCommand
    this.#result = !isKeyRight || this.world.refuses ? result.invalid : isKnown ? result.success : result.notSupported
    const isDone = this.#result === result.success
    const text = isKeyRight && isKnown ? (bytes[2] === startCommand ? 'spin-down' : 'no spin-down') : `command ${bytes.toString('hex')}`
    this.world.report(this.name, isDone ? text : `refuses ${text}`)
    // While trainers are set not to answer, this one ignores the command, so its calibration never begins.
    if (isDone && !this.world.isMute) this.#rollsSince = bytes[2] === startCommand ? performance.now() : undefined
  }

  #state() {
    if (this.#rollsSince === undefined) return state.normal
    const passed = performance.now() - this.#rollsSince
    if (passed < rollingTime / 2) return state.ready
    if (passed < rollingTime || this.world.isMute) return state.rolling
    this.#rollsSince = undefined
    return state.normal
  }

  #record() {
    const { speed, cadence } = this.world.rider.ride()
    // Each message contains the speeds of two periods: this one and the one before. The earlier speed is higher while the wheel slows down.
    const [now, before] = [speed, cadence > 0 ? speed : speed * 1.4].map((speed) => {
      const turns = speed > 0 ? 50 : 0
      return [[4, turns && (speedAtTick * turns) / speed] as const, [1, turns] as const]
    })
    const row = this.#sent++ % 4
    const answer = this.world.isMute ? result.none : this.#result
    this.#result = result.none
    return scramble(
      numbers(
        [1, (row << 6) | (this.#state() << 4) | answer],
        [3, 0],
        ...(now as [number, number][]),
        ...(before as [number, number][]),
        [2, cadence && (cadence - 5.2617) / 0.8652],
        [4, (rollingTime / 1000) * ticksPerSecond],
      ),
    )
  }
}

/** Power in watts at a speed in km/h, for a trainer whose wheel rolls on for two seconds without pedalling. */
function powerAt(speed: number) {
  const mph = speed * 0.621371
  const power = 5.24482 * mph + 0.019168 * mph ** 3
  return power > 0 ? Math.max(0, power + 4.55e-5 * rollingTime * power - 0.1425 * rollingTime + 236.2) : 0
}

/**
 * The trainer scrambles its messages with these rows of numbers. For each message, one row gives the new position of each byte, counted
 * from 1, and the next two rows change the values of the bytes.
 */
export const places = [
  [14, 15, 12, 16, 11, 5, 17, 3, 2, 1, 19, 13, 6, 4, 8, 9, 10, 18, 7],
  [12, 14, 8, 11, 16, 4, 7, 13, 18, 1, 3, 19, 6, 15, 9, 5, 10, 17, 2],
  [11, 5, 1, 9, 4, 18, 7, 15, 6, 2, 10, 12, 16, 3, 14, 13, 19, 17, 8],
  [13, 5, 18, 1, 3, 12, 15, 10, 14, 19, 16, 8, 6, 11, 2, 9, 4, 17, 7],
]

function scramble(record: Buffer) {
  const row = record[0]! >> 6
  const next = places[(row + 1) % 4]!
  const afterNext = places[(row + 2) % 4]!
  const scrambled = Buffer.from(record)
  for (const [index, place] of places[row]!.entries()) {
    scrambled[place] = record[index + 1]! ^ (next[place - 1]! + afterNext[place - 1]!)
  }
  return scrambled
}
