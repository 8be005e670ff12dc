import { Settings } from 'luxon'

/** Computers are often off by a second or two, which harms nobody. In milliseconds. */
const tolerance = 5000
/** The service's times come without their fraction of a second. */
const precision = 1000

let shift = 0

/**
 * Makes Luxon's present time that of the web service where the computer's clock is wrong. `date` is what an answer says,
 * which the service wrote at some moment between the computer's times `asked` and `answered`.
 */
export function correctClock(date: string | undefined, asked: number, answered: number) {
  const time = Date.parse(date ?? '')
  if (Number.isNaN(time)) return
  const [least, most] = [time - answered, time + precision - asked]
  // The time would jump to and fro with every answer.
  if (shift >= least && shift <= most) return
  const drift = Math.round((least + most) / 2)
  shift = Math.abs(drift) > tolerance ? drift : 0
  Settings.now = () => Date.now() + shift
}

/** By how many milliseconds Luxon's present time is ahead of the computer's clock. */
export const clockShift = () => shift
