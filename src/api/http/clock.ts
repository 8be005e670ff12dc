import { Settings } from 'luxon'
import type { MessageBus } from '../../core/bus/message-bus'
import { MessageType } from '../../core/bus/message-type'
import { SimpleEmitter } from '../../core/simple-emitter'

/** Computers are often off by a second or two, which harms nobody. In milliseconds. */
const tolerance = 5000
/** The service's times come without their fraction of a second. */
const precision = 1000

let shift = 0

/** Hears the new `clockShift` whenever that changes. */
export const onClockShift = new SimpleEmitter<number>()

/**
 * Makes Luxon's present time that of the web service where the computer's clock is wrong. `date` is what an answer says,
 * which the service wrote at some moment between the computer's times `asked` and `answered`.
 */
export function correctClock(date: string | undefined, asked: number, answered: number) {
  const time = Date.parse(date ?? '')
  if (Number.isNaN(time)) return
  // Between these lies what the service's clock is ahead. The present shift only moves if it's outside: the time must not jump
  // to and fro with every answer.
  const least = time - answered
  const most = time + precision - asked
  const drift = Math.min(Math.max(shift, least), most)
  shiftClock(Math.abs(drift) > tolerance ? drift : 0)
}

function shiftClock(milliseconds: number) {
  if (milliseconds === shift) return
  shift = milliseconds
  Settings.now = () => Date.now() + shift
  onClockShift.emit(shift)
}

/** What one process of this computer finds out counts for all. `known` is what the others know when this one starts. */
export function shareClock(messageBus: MessageBus, known = 0) {
  let heard = known
  shiftClock(known)
  messageBus.subscribe(MessageType.ClockShifted, ({ milliseconds }) => {
    heard = milliseconds
    shiftClock(milliseconds)
  })
  onClockShift.subscribe((milliseconds) => {
    if (milliseconds !== heard) void messageBus.publish({ type: MessageType.ClockShifted, milliseconds })
  })
}

/** By how many milliseconds Luxon's present time is ahead of the computer's clock. */
export const clockShift = () => shift
