import { numbers } from './numbers'
import type { Ride, Turns } from './rider'

/** Turns that a device counts. */
export interface Counted {
  wheel?: Turns
  crank?: Turns
}

/** The bytes of a power measurement in the standard Bluetooth format. Each number of turns comes with the time of the last turn. */
export function powerMeasurement(power: number, { wheel, crank }: Counted) {
  const flags = (wheel ? 1 << 4 : 0) | (crank ? 1 << 5 : 0)
  return Buffer.concat([numbers([2, flags], [2, power]), turns(4, wheel, 2048), turns(2, crank, 1024)])
}

/** The bytes of a speed and cadence measurement in the standard Bluetooth format. */
export function speedCadenceMeasurement({ wheel, crank }: Counted) {
  return Buffer.concat([numbers([1, (wheel ? 1 : 0) | (crank ? 2 : 0)]), turns(4, wheel, 1024), turns(2, crank, 1024)])
}

function turns(length: number, turns: Turns | undefined, perSecond: number) {
  return turns ? numbers([length, turns.count], [2, Math.floor(turns.at * perSecond)]) : Buffer.alloc(0)
}

/** Counts the turns of a trainer's roller under the wheel. It turns `ratio` times as fast as the wheel. */
export function rollerTurns({ wheel, speed }: Ride, ratio: number): Turns {
  const count = Math.floor(wheel.count * ratio)
  const perSecond = (speed / 3.6 / 2.096) * ratio
  return { count, at: speed > 0 ? wheel.at - (wheel.count * ratio - count) / perSecond : wheel.at }
}
