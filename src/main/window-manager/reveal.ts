import { once } from 'node:events'
import type { Window, WindowState } from '../../platform/main/window'

/**
 * Shows a window in front of all others. It's normal or maximised as `as` says; without `as` it's as it was last. Resolves when it's
 * visible.
 */
export async function showWindow(window: Window, as?: WindowState) {
  const listening = new AbortController()
  const change = isSeen(window) || Promise.race([once(window, 'state', listening), once(window, 'closed', listening)])
  if (as) window.setState(as)
  window.show()
  await change
  // Removes this call's event listeners. They would pile up otherwise, as the login window and the main window are shown many times.
  listening.abort()
}

/**
 * Gives the window `target` the place and size of `source`, which it will replace, and returns a function that shows it. That function
 * answers false if `target` has closed, or if `source` has closed and `withoutSource` is false.
 */
export function revealInPlaceOf(source: Window | undefined, target: Window, withoutSource = false): () => Promise<boolean> {
  // If `source` is hidden or minimised, `target` keeps its own place.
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
