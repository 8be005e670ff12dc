import type { Window, WindowState } from '../../platform/window'

/** In front of the others, and as it was last shown unless that is to change. */
export function showWindow(window: Window, as?: WindowState) {
  if (as) window.setState(as)
  window.show()
}

export interface RevealOptions {
  /** Gets what shows the target and tells whether it could. */
  schedule(reveal: () => boolean): void
  /** Show the target also when there's no source, or none any more. */
  revealWithoutSource: boolean
}

/** Shows a window where another stands, and as large, so that one seems to turn into the other. */
export function revealInPlaceOf(source: Window | undefined, target: Window, { schedule, revealWithoutSource }: RevealOptions) {
  const canReveal = () => !target.closed && (revealWithoutSource || (source !== undefined && !source.closed))
  if (!canReveal()) return
  // One that isn't seen has no place to hand over.
  const seen = source && !source.closed && source.state !== 'hidden' && source.state !== 'minimized' ? source : undefined
  const as = seen?.state
  if (seen && as === 'normal') target.setBounds(seen.bounds)
  schedule(() => {
    if (!canReveal()) return false
    showWindow(target, as)
    return true
  })
}
