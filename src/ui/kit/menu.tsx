import type { Placement } from '@floating-ui/react-dom'
import {
  type ComponentPropsWithoutRef,
  type ComponentPropsWithRef,
  type ComponentType,
  createContext,
  type KeyboardEvent,
  type MouseEvent,
  type PointerEvent,
  type ReactNode,
  use,
  useEffect,
  useId,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { flushSync } from 'react-dom'
import { Button, type ButtonProps, UnstyledButton } from './buttons'
import { disabledFieldStyle } from './fields/field-styles'
import { focusRingStyle } from './focus'
import type { IconProps } from './icons/icon'
import { CheckmarkIcon, ChevronRightIcon } from './icons/icons'
import { kitElement } from './kit-element'
import { Layer, landmarkOf } from './layers/layer'
import { fitsWindow, type Reference, usePlaceBeside } from './layers/place-beside'
import { entryByKey, entryByText } from './list-keys'
import { SidePanelContext } from './side-panel/side-panel-context'
import { HorizontalRule, oneLine } from './text'
import { colorPalette, defaultTextColor, fontFamily, paletteColorForMode } from './tokens'

export interface MenuButtonProps extends ButtonProps {
  /** Entries of the menu: `MenuItem`, `SubMenu` and `MenuDivider`. */
  entries: ReactNode
  /** The side of the button on which the menu opens if there's enough room. */
  placement?: Placement
  /** Opens the menu when the mouse is over the button, and closes it when the mouse leaves both. */
  opensOnHover?: boolean
}

/** A button that opens a menu. */
export function MenuButton({ entries, placement = 'bottom-start', opensOnHover = false, id, onClick, ...props }: MenuButtonProps) {
  const ownId = useId()
  const [opening, setOpening] = useState<Opening>()
  const open = (event: MouseEvent<HTMLButtonElement>) => {
    onClick?.(event)
    // Keeps the click on the menu's button from also opening the card around the button.
    event.stopPropagation()
    // A click with a `detail` of 0 was made by keyboard. Then the menu's first entry gets the focus.
    if (!event.defaultPrevented) setOpening({ place: event.currentTarget, isByMouse: event.detail > 0 })
  }
  const hover = ({ currentTarget, pointerType }: PointerEvent<HTMLButtonElement>) => {
    if (opensOnHover && pointerType === 'mouse') setOpening({ place: currentTarget, isByMouse: true, isByHover: true })
  }
  return (
    <>
      <Button
        id={id ?? ownId}
        aria-haspopup="menu"
        aria-expanded={opening !== undefined}
        onClick={open}
        onPointerEnter={hover}
        {...props}
      />
      {opening && (
        <OpenMenu {...opening} placement={placement} aria-labelledby={id ?? ownId} close={() => setOpening(undefined)}>
          {entries}
        </OpenMenu>
      )}
    </>
  )
}

export interface ContextMenuProps extends ComponentPropsWithoutRef<'div'> {
  /** Entries of the menu: `MenuItem`, `SubMenu` and `MenuDivider`. */
  entries: ReactNode
  /** Accessible name of the menu. */
  'aria-label': string
  isDisabled?: boolean
  /** Content that the menu belongs to. */
  children?: ReactNode
}

/** Wraps content that has a menu of its own, which opens by a right click or the menu key. */
export function ContextMenu({ entries, 'aria-label': label, isDisabled, children, ...props }: ContextMenuProps) {
  const [opening, setOpening] = useState<Opening>()
  const open = (event: MouseEvent) => {
    if (isDisabled) return
    event.preventDefault()
    event.stopPropagation()
    const { clientX: x, clientY: y } = event
    setOpening({ place: { getBoundingClientRect: () => new DOMRect(x, y) }, isByMouse: event.button === 2 })
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the menu key works on the focused element inside.
    <div onContextMenu={open} {...props}>
      {children}
      {opening && (
        <OpenMenu {...opening} aria-label={label} close={() => setOpening(undefined)}>
          {entries}
        </OpenMenu>
      )}
    </div>
  )
}

interface Opening {
  place: Reference
  /** True if the menu was opened by mouse. Then no entry has the focus at first. */
  isByMouse: boolean
  isByHover?: boolean
}

interface OpenMenuProps extends Opening, ComponentPropsWithoutRef<'div'> {
  placement?: Placement
  close: () => void
}

/** Provides the function that closes the menu, then runs the action of the chosen entry. */
const MenuContext = createContext((action?: () => void) => action?.())

function OpenMenu({ place, placement = 'bottom-start', isByMouse, isByHover, close, ...props }: OpenMenuProps) {
  const { ref, style } = usePlaceBeside(place, placement)
  const [opener] = useState(() => document.activeElement)
  const sidePanel = use(SidePanelContext)
  useLayoutEffect(() => {
    sidePanel?.setIsDisabled(true)
    return () => sidePanel?.setIsDisabled(false)
  }, [sidePanel])
  const choose = (action?: () => void) => {
    // The menu closes before the entry's action runs, as the action may open a side panel or move the focus.
    flushSync(close)
    if (opener instanceof HTMLElement) opener.focus({ preventScroll: true })
    action?.()
  }
  const closeByClick = (event: MouseEvent) => {
    event.preventDefault()
    choose()
  }
  const closeByLeaving = ({ clientX: x, clientY: y, currentTarget }: PointerEvent) => {
    const isNear = ({ left, right, top, bottom }: DOMRect) =>
      x > left - nearby && x < right + nearby && y > top - nearby && y < bottom + nearby
    const menu = currentTarget.nextElementSibling!.getBoundingClientRect()
    if (!isNear(place.getBoundingClientRect() as DOMRect) && !isNear(menu)) choose()
  }
  return (
    <MenuContext value={choose}>
      <WholeWindow holdsFocus focusesItself={isByMouse} close={choose} host={landmarkOf(opener)}>
        <Backdrop onClick={closeByClick} onContextMenu={closeByClick} onPointerMove={isByHover ? closeByLeaving : undefined} />
        <MenuList ref={ref} style={style} {...props} />
      </WholeWindow>
    </MenuContext>
  )
}

/** While the mouse is at most this many pixels away from the button or its menu, the menu stays open. */
const nearby = 16

/** The enabled entries of a menu, without those of its sub-menus. */
const itemsOf = (menu: Element | null) => [...(menu?.querySelectorAll<HTMLElement>('[role^="menuitem"]:enabled') ?? [])]

/** Milliseconds after which the next typed letter begins a new search for a menu entry. */
const typingPause = 700

/** The list of a menu's entries, which also handles the keys. `leave` closes a sub-menu. */
function MenuList({ leave, ...props }: ComponentPropsWithRef<'div'> & { leave?: () => void }) {
  const typed = useRef({ text: '', until: 0 })
  const moveByKey = (event: KeyboardEvent<HTMLElement>) => {
    if (event.defaultPrevented) return
    const { key, timeStamp } = event
    // Tab must not move the focus out of the menu.
    if (key === 'Tab') event.preventDefault()
    if (leave && key === 'ArrowLeft') {
      event.preventDefault()
      leave()
    }
    if (['ArrowLeft', 'ArrowRight'].includes(key)) return
    const items = itemsOf(event.currentTarget)
    const now = items.indexOf(document.activeElement as HTMLElement)
    const before = timeStamp < typed.current.until ? typed.current.text : ''
    // The space bar presses the menu entry that has the focus, unless it continues a typed text.
    const isText = key.length === 1 && (key !== ' ' || before !== '') && !event.ctrlKey && !event.altKey && !event.metaKey
    if (isText) typed.current = { text: before + key, until: timeStamp + typingPause }
    const next = isText
      ? entryByText(
          typed.current.text,
          now,
          items.map((item) => item.textContent),
        )
      : entryByKey(key, now, items.length)
    if (isText || next !== undefined) event.preventDefault()
    if (next !== undefined) items[next]?.focus()
  }
  return <Menu role="menu" tabIndex={-1} onKeyDown={moveByKey} {...props} />
}

export interface MenuItemProps {
  onClick: () => void
  /** Makes the menu entry a check box, which is checked if this is true. */
  isChecked?: boolean
  isDisabled?: boolean
  /** An icon before the text. */
  icon?: ComponentType<IconProps>
  automationId?: string
  children: ReactNode
}

export function MenuItem({ onClick, isChecked, isDisabled, icon: Sign, automationId, children }: MenuItemProps) {
  const choose = use(MenuContext)
  return (
    <Item
      id={automationId}
      role={isChecked === undefined ? 'menuitem' : 'menuitemcheckbox'}
      aria-checked={isChecked}
      disabled={isDisabled}
      onClick={() => choose(onClick)}
    >
      {Sign && <Sign size={14} />}
      <ItemText>{children}</ItemText>
      {isChecked && <CheckmarkIcon size={14} />}
    </Item>
  )
}

export const MenuDivider = () => <HorizontalRule style={{ marginBlock: 8 }} />

/** A menu entry that opens a menu of its own beside it. */
export function SubMenu({ text, children }: { text: string; children: ReactNode }) {
  const [isOpen, setOpen] = useState(false)
  const [item, setItem] = useState<HTMLElement | null>(null)
  const isRightToLeft = getComputedStyle(document.body).direction === 'rtl'
  // Places the sub-menu so that its first entry is beside the entry that opens it.
  const menu = usePlaceBeside(item, isRightToLeft ? 'left-start' : 'right-start', { crossAxis: -menuPadding })

  const list = useRef<HTMLDivElement>(null)
  const closing = useRef<number>(undefined)
  const keepOpen = () => {
    clearTimeout(closing.current)
    setOpen(true)
  }
  // The sub-menu closes with a delay, as the mouse may cross other entries on its way into it.
  const closeLater = () => {
    closing.current = window.setTimeout(() => setOpen(false), 300)
  }
  useEffect(() => () => clearTimeout(closing.current), [])

  const enter = () => {
    flushSync(keepOpen)
    itemsOf(list.current)[0]?.focus()
  }
  const leave = () => {
    setOpen(false)
    item?.focus()
  }
  return (
    <div onPointerEnter={keepOpen} onPointerLeave={closeLater}>
      <Item
        ref={setItem}
        role="menuitem"
        aria-haspopup="menu"
        aria-expanded={isOpen}
        onClick={enter}
        onKeyDown={(event) => event.key === 'ArrowRight' && enter()}
      >
        <ItemText>{text}</ItemText>
        <ChevronRightIcon size={12} />
      </Item>
      {isOpen && (
        <Layer ref={list} close={leave}>
          <MenuList ref={menu.ref} aria-label={text} leave={leave} style={menu.style}>
            {children}
          </MenuList>
        </Layer>
      )}
    </div>
  )
}

const WholeWindow = kitElement(Layer)({ position: 'fixed', inset: 0 })

const Backdrop = kitElement('div')({ position: 'absolute', inset: 0 })

const menuPadding = 8

const Menu = kitElement('div')(fitsWindow, ({ theme }) => ({
  width: 'max-content',
  minWidth: 180,
  maxWidth: 320,
  paddingBlock: menuPadding,
  borderRadius: 4,
  outline: 'none',
  // The menu moves to its place just after it appears, and that move must not be animated.
  transition: 'none',
  background: paletteColorForMode('white', 'grey4', theme.mode),
  boxShadow: '0 4px 16px rgba(0,0,0,0.4)',
}))

const Item = kitElement(UnstyledButton)(({ theme }) => ({
  display: 'flex',
  alignItems: 'center',
  gap: 12,
  boxSizing: 'border-box',
  width: '100%',
  minHeight: 40,
  padding: '8px 16px',
  color: colorPalette[defaultTextColor(theme.mode)],
  fontFamily,
  fontSize: '1.6rem',
  textAlign: 'start',
  outline: 'none',
  transition: 'none',
  '&:focus-visible': { ...focusRingStyle({ theme }), outlineOffset: -2, boxShadow: 'none' },
  '&:hover, &:focus, &[aria-expanded="true"]': { background: paletteColorForMode('grey13', 'grey6', theme.mode) },
  '&:disabled': disabledFieldStyle,
}))

const ItemText = kitElement('span')(oneLine, { flex: 1 })
