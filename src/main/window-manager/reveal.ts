import { setTimeout as delay } from 'node:timers/promises'
import type { Window, WindowState } from '../../platform/main/window'

/** Milliseconds until it's checked again whether a window is visible. */
const lookEvery = 20

/**
 * Shows a window in front of all others, and resolves when it's visible. `as` is the state that the window gets, such as maximised. Without
 * `as`, it's as it was last.
 */
export async function showWindow(window: Window, as?: WindowState) {
  if (as) window.setState(as)
  window.show()
  while (isSeen(window) && window.isChanging) await delay(lookEvery)
}

/**
 * Gives the window `target` the place and size of `source`, which it will replace, and returns a function that shows it. If `source` has
 * closed by then, `target` is only shown if `withoutSource` is true. The function answers whether it was shown.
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
