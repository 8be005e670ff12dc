const timeLabel = (hour: number, minutes: string, isAfternoon: boolean) => `${hour % 12 || 12}:${minutes} ${isAfternoon ? 'pm' : 'am'}`

/** Every minute of the day as a text, from "12:00 am" to "11:59 pm". */
const allTimes = Array.from({ length: 24 * 60 }, (_, minute) =>
  timeLabel(Math.floor(minute / 60), String(minute % 60).padStart(2, '0'), minute >= 12 * 60),
)
const quarterHours = allTimes.filter((_, minute) => minute % 15 === 0)

const in24Hours = /^([01]?\d|2[0-3]):?[0-5]\d$/
const in12Hours = /^(0?[1-9]|1[0-2]):?[0-5]\d ?([ap]m?)?$/i

/** Reads a time that the member has typed, such as "630", "18:30" or "6:30p". */
export function readTypedTime(text: string) {
  const typed = text.trim()
  if (!in24Hours.test(typed) && !in12Hours.test(typed)) return undefined
  const digits = typed.replace(/\D/g, '')
  const hourDigits = digits.slice(0, -2)
  const hour = Number(hourDigits)
  return {
    /** The typed time as "6:30 pm". It counts as morning unless the text says otherwise. */
    time: timeLabel(hour, digits.slice(-2), hour > 12 || /p/i.test(typed)),
    /** True if the typed time could mean the morning as well as the afternoon. */
    isAmbiguous: hour <= 12 && !/^0\d/.test(hourDigits) && !/[ap]/i.test(typed),
  }
}

/** The start times that a list offers for the text typed so far, likely ones first. */
export function timesFor(text: string): string[] {
  const typed = text.trim()
  const read = readTypedTime(typed)
  const wanted = read?.isAmbiguous ? read.time.slice(0, -3) : (read?.time ?? typed)
  const offered = typed.replace(/\D/g, '').length < 2 ? quarterHours : allTimes
  const fitting = offered.filter((time) => time.includes(wanted) || time.includes(typed))
  // Times that begin with the typed text come first: "2:30" is also contained in "12:30", which is earlier in the day.
  return [...fitting.filter((time) => time.startsWith(wanted)), ...fitting.filter((time) => !time.startsWith(wanted))]
}
