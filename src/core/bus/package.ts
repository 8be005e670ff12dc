import { DateTime, Duration } from 'luxon'
import type { Message } from './message-type'

/** The name of the IPC channel that carries all messages between processes. */
export const CHANNEL = 'message-bus'
const TYPE = 'message-bus--package'

/** A bus message in the form that travels between processes. */
export interface MessageBusPackage {
  type: typeof TYPE
  /** The type of the message or, in a reply, the return channel of its request. */
  channel: string
  /** `returnChannel` and `deadline` are set when the publisher waits for an answer. `deadline` is in milliseconds since 1970. */
  returnChannel?: string
  deadline?: number
  /** The whole message as JSON. */
  payload: string
}

export const toPackage = (message: Message, { channel, returnChannel, deadline }: Omit<MessageBusPackage, 'type' | 'payload'>) =>
  ({ type: TYPE, channel, returnChannel, deadline, payload: JSON.stringify(message) }) satisfies MessageBusPackage

export const isPackage = (value: any): value is MessageBusPackage => value?.type === TYPE

/** Names and texts that people type always stay text. Otherwise a sensor called "P2M" would become a duration of two months. */
const isWritten = (key: string) => /name$|^text$/i.test(key)

/** Parses the message. Any other text in the format of a date-time or a duration becomes one, even if its sender meant a text. */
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
