import type { AntMessage } from '../../protocols/ant/channel-messages'

/** Commands to the child process that uses the ANT stick. It passes an `AntMessage` on to the stick. */
export type ToAntChild = 'open' | 'close' | AntMessage

export type FromAntChild =
  | { readonly frame: readonly number[] }
  | { readonly lost: true }
  /** Reports that any USB device was plugged in or removed. */
  | { readonly isAttached: boolean }
  | { readonly line: string }
