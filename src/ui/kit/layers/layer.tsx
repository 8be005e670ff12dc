import {
  type ComponentPropsWithRef,
  createContext,
  type MouseEvent,
  type KeyboardEvent as ReactKeyboardEvent,
  type SyntheticEvent,
  use,
  useEffectEvent,
  useImperativeHandle,
  useLayoutEffect,
  useMemo,
  useRef,
} from 'react'
import { createPortal } from 'react-dom'
import { kitElement } from '../kit-element'
import { createSharedContext } from '../theme/shared-context'
import { claimPress, type LayerPlace, openLayer } from './open-layers'

export interface LayerProps extends Omit<ComponentPropsWithRef<'div'>, keyof typeof ownEvents | 'onClickCapture'> {
  /** For what stays in the page while it's closed. */
  isOpen?: boolean
  /** What it shows, where one question may follow another in the same layer. */
  subject?: unknown
  /** The keyboard stays in it, as in a dialog. An element in it with the tab index -1 takes the focus where no control can. */
  holdsFocus?: boolean
  /** That element has the focus at first. */
  focusesItself?: boolean
  /** Asked by Escape while nothing lies over it. */
  close?: () => void
  /** Where it stands in the page; at the end when missing. */
  host?: Element
}

/**
 * Whatever lies over the page: a dialog, a panel, a menu, a bubble. It gets its height, its Escape and its hold of the keyboard from
 * `open-layers.ts`. What is clicked or sent in it doesn't concern the components that opened it.
 */
export function Layer({ isOpen = true, subject, holdsFocus = false, focusesItself = false, close, host, ref, ...props }: LayerProps) {
  const parent = use(LayerPlaceContext)
  const place = useMemo(() => ({ parent }), [parent])
  const element = useRef<HTMLDivElement>(null)
  useImperativeHandle(ref, () => element.current as HTMLDivElement, [])
  const onEscape = useEffectEvent(() => close)
  // Asked while drawing: afterwards, its content may have taken the focus.
  const focusBefore = document.activeElement
  useLayoutEffect(() => {
    if (!isOpen || !element.current) return
    return openLayer({ element: element.current, place, holdsFocus, focusesItself, onEscape: () => onEscape() }, focusBefore)
  }, [isOpen, place, holdsFocus, focusesItself])
  const onClickCapture = useOwnClicks(isOpen, subject)
  return createPortal(
    <LayerPlaceContext value={place}>
      <EscapeClaimContext value={claims}>
        <Box ref={element} {...props} {...ownEvents} data-layer onClickCapture={onClickCapture} />
      </EscapeClaimContext>
    </LayerPlaceContext>,
    host ?? document.body,
  )
}

/**
 * The place in the page for a menu or a bubble, so that screen readers find it in the same area as its opener. While a side panel is open,
 * they leave out all that stands beside it.
 */
export const landmarkOf = (opener: Element | null) => opener?.closest('main, [data-side-panel]') ?? undefined

/** The first of several quick clicks, and whatever of its layer contains the place where it was made. */
let firstClick = { time: 0, places: new Set<object>() }

/**
 * Keeps the second click of two quick ones from what the first has brought up, and from what it has uncovered. Whatever is shown anew has
 * other `subjects`.
 */
export function useOwnClicks(...subjects: unknown[]) {
  // biome-ignore lint/correctness/useExhaustiveDependencies: the caller knows them.
  const place = useMemo(() => ({}), subjects)
  return (event: MouseEvent) => {
    const target = event.target as Element
    // React also tells of clicks in the layers that this one has opened. Some stand in it.
    const layer = target.closest('[data-layer]')
    if (!event.currentTarget.contains(target) || (layer && !layer.contains(event.currentTarget))) return
    if (event.detail > 1) {
      if (!firstClick.places.has(place)) ignore(event)
      return
    }
    const time = event.timeStamp
    if (firstClick.time !== time) firstClick = { time, places: new Set() }
    firstClick.places.add(place)
  }
}

const LayerPlaceContext = createContext<LayerPlace | undefined>(undefined)

const stop = (event: SyntheticEvent) => event.stopPropagation()
function ignore(event: SyntheticEvent) {
  event.preventDefault()
  event.stopPropagation()
}
const ownEvents = { onClick: stop, onDoubleClick: stop, onContextMenu: stop, onSubmit: stop }

const Box = kitElement('div')({ position: 'relative' })

type AnyKeyboardEvent = KeyboardEvent | ReactKeyboardEvent

interface EscapeClaim {
  /** Tells the layers that this press has already closed something. So does preventing its default. */
  claimEscape: (event: AnyKeyboardEvent) => void
}

/** Outside of layers a claim does nothing. */
const EscapeClaimContext = createSharedContext<EscapeClaim>('EscapeClaimContext.v1', { claimEscape: () => {} })
export const useClaimEscape = () => use(EscapeClaimContext).claimEscape

const claims: EscapeClaim = { claimEscape: (event) => claimPress('nativeEvent' in event ? event.nativeEvent : event) }
