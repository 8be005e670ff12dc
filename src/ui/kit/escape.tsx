import { type KeyboardEvent as ReactKeyboardEvent, type ReactNode, use, useMemo } from 'react'
import { createSharedContext } from './theme/shared-context'

type AnyKeyboardEvent = KeyboardEvent | ReactKeyboardEvent

interface EscapeClaim {
  /** Tells the dialog around the caller that this press has already closed something. */
  claimEscape: (event: AnyKeyboardEvent) => void
}

const EscapeClaimContext = createSharedContext<EscapeClaim>('EscapeClaimContext.v1', { claimEscape: () => {} })

/** For what closes itself on Escape and may stand in a dialog: one press closes one thing. Outside of dialogs a claim does nothing. */
export const useClaimEscape = () => use(EscapeClaimContext).claimEscape

/** The token of each dialog in which somebody claimed the press. The record goes away with the event. */
const claims = new WeakMap<Event, Set<symbol>>()

export const isEscapeClaimed = (event: AnyKeyboardEvent, token: symbol) => claims.get(nativeEvent(event))?.has(token) ?? false

/** Stands around a dialog's content, with a token of that dialog alone. */
export function EscapeClaimProvider({ token, children }: { token: symbol; children: ReactNode }) {
  const value = useMemo(
    () => ({
      claimEscape: (event: AnyKeyboardEvent) => {
        const native = nativeEvent(event)
        claims.set(native, (claims.get(native) ?? new Set()).add(token))
      },
    }),
    [token],
  )
  return <EscapeClaimContext value={value}>{children}</EscapeClaimContext>
}

/** Escape, and not as a part of writing Chinese, Japanese or Korean, where it cancels the word. */
export function isEscapePress(event: AnyKeyboardEvent): boolean {
  const { key, isComposing, keyCode } = nativeEvent(event)
  return key === 'Escape' && !isComposing && keyCode !== 229
}

const nativeEvent = (event: AnyKeyboardEvent) => ('nativeEvent' in event ? event.nativeEvent : event)
