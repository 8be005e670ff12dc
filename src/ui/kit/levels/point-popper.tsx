import { type UseFloatingOptions, useFloating } from '@floating-ui/react-dom'
import { type ReactNode, useMemo } from 'react'
import { Layer } from '../layers/layer'

interface PointPopperProps {
  /** The point of the window at which the content is shown. Defaults to the upper left corner. */
  position?: { x: number; y: number }
  options?: UseFloatingOptions
  children?: ReactNode
}

/** Shows its content next to a point of the window. */
export function PointPopper({ position: { x, y } = { x: 0, y: 0 }, options, children }: PointPopperProps) {
  const reference = useMemo(() => ({ getBoundingClientRect: () => new DOMRect(x, y) }), [x, y])
  const { refs, floatingStyles } = useFloating({ ...options, strategy: 'fixed', elements: { reference } })
  return (
    <Layer ref={refs.setFloating} style={{ ...floatingStyles, pointerEvents: 'none' }}>
      {children}
    </Layer>
  )
}
