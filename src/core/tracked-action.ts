import { type Message, MessageType } from './bus/message-type'

/** The message that puts something a member did into the logs. */
export const trackedAction = (action: string, value?: unknown): Message<typeof MessageType.TrackedAction> => ({
  type: MessageType.TrackedAction,
  value: { action, value },
})
