import { once } from 'node:events'
import type { Window, WindowState } from '../../platform/main/window'

/** Shows a window in front of the others, in the state `as` or else in its last one. Resolves when it's visible. */
export async function showWindow(window: Window, as?: WindowState) {
  const listening = new AbortController()
  const change = isSeen(window) || Promise.race([once(window, 'state', listening), once(window, 'closed', listening)])
  if (as) window.setState(as)
  window.show()
  await change
  // Removes the listeners, as login and main window are shown many times.
  listening.abort()
}

/**
 * Gives a window the place and size of another one that it will replace, and returns a function that shows it. That function answers false
 * if the window has closed, or if the other one has and `withoutSource` is false.
 */
export function revealInPlaceOf(source: Window | undefined, target: Window, withoutSource = false): () => Promise<boolean> {
  // A hidden or minimised window has no place to take over.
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
