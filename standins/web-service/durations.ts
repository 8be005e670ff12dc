import { Refusal } from './resource'

/** Reads a duration in the form "dd:hh:mm:ss.SSS", as applications send it. Returns seconds. */
export function secondsOf(text: string): number {
  const parts = String(text).split(':').map(Number)
  if (parts.length !== 4 || parts.some(Number.isNaN)) throw new Refusal(400, `"${text}" is no duration like 00:01:30:00.000`)
  const [days, hours, minutes, seconds] = parts as [number, number, number, number]
  return ((days * 24 + hours) * 60 + minutes) * 60 + seconds
}

/** Formats a duration as hours, minutes and seconds. From one day on it's in the ISO 8601 form. */
export function durationText(seconds: number): string {
  return seconds < 86_400 ? new Date(seconds * 1000).toISOString().slice(11, 23) : `PT${seconds}S`
}
