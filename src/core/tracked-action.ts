import { type Message, MessageType } from './bus/message-type'

/** Creates the message that records an action of the member in the logs. */
export const trackedAction = (action: string, value?: unknown): Message<typeof MessageType.TrackedAction> => ({
  type: MessageType.TrackedAction,
  value: { action, value },
})
