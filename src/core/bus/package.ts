import { DateTime, Duration } from 'luxon'
import type { Message } from './message-type'

/** The name of the IPC channel that carries all messages between processes. */
export const CHANNEL = 'message-bus'
const TYPE = 'message-bus--package'

/** A bus message in the form that travels between processes. */
export interface MessageBusPackage {
  type: typeof TYPE
  /** The type of the message. For a reply, it's the name that the request gave as `returnChannel`. */
  channel: string
  /** `returnChannel` and `deadline` are set when the message's publisher waits for an answer. `deadline` is in milliseconds since 1970. */
  returnChannel?: string
  deadline?: number
  /** The whole message as JSON. */
  payload: string
}

export const toPackage = (message: Message, { channel, returnChannel, deadline }: Omit<MessageBusPackage, 'type' | 'payload'>) =>
  ({ type: TYPE, channel, returnChannel, deadline, payload: JSON.stringify(message) }) satisfies MessageBusPackage

export const isPackage = (value: any): value is MessageBusPackage => value?.type === TYPE

/**
 * Tells by its key whether a field has a name or text that people type. Such values always stay text: otherwise a sensor called "P2M" would
 * become a duration of two months.
 */
const isWritten = (key: string) => /name$|^text$/i.test(key)

/**
 * Parses the message from its JSON. Texts in the format of a date-time or a duration become one, even if the sender meant a text, except
 * names and texts that people type.
 */
export const messageIn = ({ payload }: MessageBusPackage): Message =>
  JSON.parse(payload, (key, value) => (typeof value === 'string' && !isWritten(key) ? restored(value) : value))

const dateTime = /^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d(\.\d*)?(Z|[+-][\d:|]*)?$/
const number = String.raw`\d+(\.\d+)?`
const duration = new RegExp(
  `^P(?!$)(${number}Y)?(${number}M)?(${number}W)?(${number}D)?(T(?=\\d)(${number}H)?(${number}M)?(${number}S)?)?$`,
)

/** Converts a text in the format of a date-time or a duration into that type. Any other text is returned unchanged. */
export function restored(text: string) {
  const value = dateTime.test(text) ? DateTime.fromISO(text, { zone: 'utc' }) : duration.test(text) ? Duration.fromISO(text) : undefined
  return value?.isValid ? value : text
}
