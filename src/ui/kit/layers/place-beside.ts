import { autoUpdate, flip, type OffsetOptions, offset, type Placement, shift, useFloating } from '@floating-ui/react-dom'
import { useState } from 'react'

/** A place in the window: an element, or whatever else has edges. */
export type Reference = Element | { getBoundingClientRect: () => DOMRect }

/** Pixels between a layer and the window's edges. */
export const windowMargin = 8

/** For the style of what may be higher than the window. It scrolls. */
export const fitsWindow = { boxSizing: 'border-box', maxHeight: `calc(100vh - ${2 * windowMargin}px)`, overflowY: 'auto' } as const

/** Lays a menu or the like beside its reference: wherever there's room, and over it rather than beyond the window's edge. */
export function usePlaceBeside(reference: Reference | null, placement: Placement, distance?: OffsetOptions) {
  const [floating, setFloating] = useState<HTMLElement | null>(null)
  const { floatingStyles } = useFloating({
    elements: { reference, floating },
    strategy: 'fixed',
    placement,
    middleware: [offset(distance), flip({ padding: windowMargin }), shift({ padding: windowMargin, crossAxis: true })],
    whileElementsMounted: autoUpdate,
  })
  return { ref: setFloating, element: floating, style: floatingStyles }
}
