import type { AntMessage } from '../../protocols/ant/channel-messages'

/** What the child process of the ANT stick is told: a message is for the stick. */
export type ToAntChild = 'open' | 'close' | AntMessage

export type FromAntChild =
  | { readonly frame: readonly number[] }
  | { readonly lost: true }
  /** Some USB device was plugged in or pulled out. */
  | { readonly isAttached: boolean }
  | { readonly line: string }
