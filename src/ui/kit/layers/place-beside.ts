import { autoUpdate, flip, type OffsetOptions, offset, type Placement, shift, useFloating } from '@floating-ui/react-dom'
import { useState } from 'react'

/** What a menu or the like opens beside: an element, or any object with a bounding box. */
export type Reference = Element | { getBoundingClientRect: () => DOMRect }

/** Smallest distance in pixels between a menu, dialog or the like and the window's edges. */
export const windowMargin = 8

/** Style for menus and the like that may be taller than the window. They get a scroll bar. */
export const fitsWindow = { boxSizing: 'border-box', maxHeight: `calc(100vh - ${2 * windowMargin}px)`, overflowY: 'auto' } as const

/** Places a menu or the like beside `reference`, on a side with enough room, and always inside the window. */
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
