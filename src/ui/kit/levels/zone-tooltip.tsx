import { flip, offset, type Placement, shift } from '@floating-ui/react-dom'
import { type MouseEvent, type PointerEvent, type ReactNode, useEffect, useState } from 'react'
import type { ProgressionId } from '../../../enums/progression'
import { kitElement } from '../kit-element'
import { Heading } from '../text'
import { paletteColorForMode } from '../tokens'
import { PointPopper } from './point-popper'

/**
 * Tells for which training zone a chart of levels shows a tooltip. A mouse opens it by pointing at the zone's bar, and a finger by tapping
 * the bar.
 */
export function useZoneTooltip() {
  const [open, setOpen] = useState<{ zone: ProgressionId; x: number; y: number }>()
  const isOpen = open !== undefined
  useEffect(() => {
    if (!isOpen) return
    const close = () => setOpen(undefined)
    const listening = new AbortController()
    document.addEventListener('scroll', close, { capture: true, signal: listening.signal })
    // Closes the chart's tooltip when the member taps elsewhere. Taps on a bar of the chart don't reach this listener.
    document.addEventListener('click', close, listening)
    return () => listening.abort()
  }, [isOpen])
  const follow =
    (zone: ProgressionId) =>
    ({ pointerType, clientX: x, clientY: y }: PointerEvent) =>
      pointerType === 'mouse' && setOpen({ zone, x, y })
  return {
    zone: open?.zone,
    position: open,
    handlersOf: (zone: ProgressionId) => ({
      onPointerEnter: follow(zone),
      onPointerMove: follow(zone),
      onPointerLeave: ({ pointerType }: PointerEvent) => pointerType === 'mouse' && setOpen(undefined),
      onClick(event: MouseEvent) {
        if ((event.nativeEvent as globalThis.PointerEvent).pointerType === 'mouse') return
        event.nativeEvent.stopPropagation()
        setOpen(open?.zone === zone ? undefined : { zone, x: event.clientX, y: event.clientY })
      },
    }),
  }
}

interface ZoneTooltipProps {
  position?: { x: number; y: number }
  zoneName: string
  placement: Placement
  children: ReactNode
}

/** A tooltip beside the pointer that explains a training zone's bar in a chart. It stays inside the window. */
export const ZoneTooltip = ({ position, zoneName, placement, children }: ZoneTooltipProps) => (
  <PointPopper
    position={position}
    options={{ placement, middleware: [offset({ mainAxis: 17, crossAxis: 8 }), flip(), shift({ padding: 8 })] }}
  >
    <Box>
      <Heading level={8} tag="p">
        {zoneName}
      </Heading>
      {children}
    </Box>
  </PointPopper>
)

const Box = kitElement('div')(({ theme: { mode } }) => ({
  boxSizing: 'border-box',
  width: 360,
  padding: 20,
  background: paletteColorForMode('white', 'grey4', mode),
  boxShadow: '0 2px 8px rgba(0,0,0,0.4)',
}))
