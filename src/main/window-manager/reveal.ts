import { once } from 'node:events'
import type { Window, WindowState } from '../../platform/main/window'

/** In front of the others, and as it was last shown unless that is to change. Completes when it's seen. */
export async function showWindow(window: Window, as?: WindowState) {
  const listening = new AbortController()
  const change = isSeen(window) || Promise.race([once(window, 'state', listening), once(window, 'closed', listening)])
  if (as) window.setState(as)
  window.show()
  await change
  // Login and main window are shown many times.
  listening.abort()
}

/**
 * Puts a window where another stands, and answers what shows it, as large as the other: one seems to turn into the other.
 * That one answers false when it didn't, because the window has closed, or the other when there must be one.
 */
export function revealInPlaceOf(source: Window | undefined, target: Window, withoutSource = false): () => Promise<boolean> {
  // One that isn't seen has no place to give.
  const as = source && isSeen(source) ? source.state : undefined
  if (source && as && !target.closed) {
    if (as === 'normal') target.setBounds(source.bounds)
    target.prepare(as)
  }
  return async () => {
    if (target.closed || ((source?.closed ?? true) && !withoutSource)) return false
    await showWindow(target, as)
    return true
  }
}

const isSeen = ({ closed, state }: Window) => !closed && state !== 'hidden' && state !== 'minimized'
