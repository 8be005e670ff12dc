import type { AntMessage } from '../../protocols/ant/channel-messages'

/** Commands to the child process of the ANT stick. An `AntMessage` is sent to the stick. */
export type ToAntChild = 'open' | 'close' | AntMessage

export type FromAntChild =
  | { readonly frame: readonly number[] }
  | { readonly lost: true }
  /** Any USB device was plugged in or removed. */
  | { readonly isAttached: boolean }
  | { readonly line: string }
