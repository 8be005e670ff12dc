import { Settings } from 'luxon'
import type { MessageBus } from '../../core/bus/message-bus'
import { MessageType } from '../../core/bus/message-type'
import { SimpleEmitter } from '../../core/simple-emitter'

/** Milliseconds by which the computer's clock may be wrong before it's corrected. A second or two is common and harmless. */
const tolerance = 5000
/** The web service's times come as whole seconds, so they may be wrong by this many milliseconds. */
const precision = 1000

let shift = 0

/** Emits by how many milliseconds the computer's clock is now corrected, whenever that changes. */
export const onClockShift = new SimpleEmitter<number>()

/**
 * When the computer's clock is wrong, corrects the present time that Luxon returns by the web service's clock. `date` is the `Date` header
 * of a response. `asked` and `answered` are the computer's times before the request and after the response.
 */
export function correctClock(date: string | undefined, asked: number, answered: number) {
  const time = Date.parse(date ?? '')
  if (Number.isNaN(time)) return
  // The service's clock is ahead of the computer's by `least` to `most` milliseconds. Change the present correction only when it's outside
  // of this range: otherwise the time would jump back and forth with every response.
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

/**
 * Shares the correction of the computer's clock between all processes. `known` is the correction in milliseconds that the others already
 * use when this process starts.
 */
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

/** Returns by how many milliseconds Luxon's present time is ahead of the computer's clock. */
export const clockShift = () => shift
