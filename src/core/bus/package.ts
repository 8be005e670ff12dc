import { DateTime, Duration } from 'luxon'
import type { Message } from './message-type'

/** The one channel between processes that messages use. */
export const CHANNEL = 'message-bus'
const TYPE = 'message-bus--package'

/** A message as it travels between two processes. */
export interface MessageBusPackage {
  type: typeof TYPE
  /** The message's type, or for an answer the return channel of its request. */
  channel: string
  /** Both are there when the publisher waits for an answer. The deadline is in milliseconds since 1970. */
  returnChannel?: string
  deadline?: number
  /** The whole message as JSON. */
  payload: string
}

export const toPackage = (message: Message, { channel, returnChannel, deadline }: Omit<MessageBusPackage, 'type' | 'payload'>) =>
  ({ type: TYPE, channel, returnChannel, deadline, payload: JSON.stringify(message) }) satisfies MessageBusPackage

export const isPackage = (value: any): value is MessageBusPackage => value?.type === TYPE

/** What people write stays text: a sensor may be called "P2M", and screens fail that get two months for its name. */
const isWritten = (key: string) => /name$|^text$/i.test(key)

/** Any other text that reads as a date-time or a duration arrives as one, whatever its sender meant by it. */
export const messageIn = ({ payload }: MessageBusPackage): Message =>
  JSON.parse(payload, (key, value) => (typeof value === 'string' && !isWritten(key) ? restored(value) : value))

const dateTime = /^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d(\.\d*)?(Z|[+-][\d:|]*)?$/
const number = String.raw`\d+(\.\d+)?`
const duration = new RegExp(
  `^P(?!$)(${number}Y)?(${number}M)?(${number}W)?(${number}D)?(T(?=\\d)(${number}H)?(${number}M)?(${number}S)?)?$`,
)

/** A text that stands for a date-time or a duration, as that; any other as it is. */
export function restored(text: string) {
  const value = dateTime.test(text) ? DateTime.fromISO(text, { zone: 'utc' }) : duration.test(text) ? Duration.fromISO(text) : undefined
  return value?.isValid ? value : text
}
