import { type Message, MessageType } from './bus/message-type'

/** Creates a bus message that records in the logs what the member has done. */
export const trackedAction = (action: string, value?: unknown): Message<typeof MessageType.TrackedAction> => ({
  type: MessageType.TrackedAction,
  value: { action, value },
})
