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
  // Between these lies what the service's clock is ahead. The present shift only moves if it's outside: the time must not jump
  // to and fro with every answer.
  const [least, most] = [time - answered, time + precision - asked]
  const drift = Math.min(Math.max(shift, least), most)
  shift = Math.abs(drift) > tolerance ? drift : 0
  Settings.now = () => Date.now() + shift
}

/** By how many milliseconds Luxon's present time is ahead of the computer's clock. */
export const clockShift = () => shift
