import { flip, offset, shift, useFloating } from '@floating-ui/react-dom'
import {
  type ComponentPropsWithoutRef,
  type ComponentPropsWithRef,
  createContext,
  type KeyboardEvent,
  type MouseEvent,
  type ReactNode,
  type SyntheticEvent,
  use,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { createPortal, flushSync } from 'react-dom'
import { entryByKey } from './arrow-keys'
import { UnstyledButton } from './buttons'
import { isEscapePress, useClaimEscape } from './escape'
import { disabledFieldStyle } from './fields/field-styles'
import { focusRingStyle } from './focus'
import { CheckmarkIcon, ChevronRightIcon } from './icons/icons'
import { kitElement } from './kit-element'
import { layerMarker, layerZIndex } from './layers'
import { SidePanelContext } from './side-panel/side-panel-context'
import { HorizontalRule } from './text'
import { colorPalette, defaultTextColor, fontFamily, paletteColorForMode } from './tokens'

export interface ContextMenuProps extends ComponentPropsWithoutRef<'div'> {
  /** What the menu shows: `MenuItem`, `SubMenu` and `MenuDivider`. */
  entries: ReactNode
  /** Names the menu. */
  'aria-label': string
  isDisabled?: boolean
  /** What the menu belongs to. */
  children?: ReactNode
}

/** Opens a menu for its content, by a right click or the menu key. */
export function ContextMenu({ entries, 'aria-label': label, isDisabled, children, ...props }: ContextMenuProps) {
  const [opening, setOpening] = useState<Opening>()
  const open = (event: MouseEvent) => {
    if (isDisabled) return
    event.preventDefault()
    event.stopPropagation()
    const { clientX: x, clientY: y } = event
    setOpening({
      place: { getBoundingClientRect: () => new DOMRect(x, y) },
      isByMouse: event.button === 2,
      opener: document.activeElement,
    })
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: what has the focus lies in it.
    <div onContextMenu={open} {...props}>
      {children}
      {opening && (
        <OpenMenu {...opening} label={label} close={() => setOpening(undefined)}>
          {entries}
        </OpenMenu>
      )}
    </div>
  )
}

interface Opening {
  place: { getBoundingClientRect: () => DOMRect }
  isByMouse: boolean
  /** Had the focus before, and gets it back. */
  opener: Element | null
}

/** Closes the menu, and then does what was chosen. */
const MenuContext = createContext((action?: () => void) => action?.())

function OpenMenu({
  place,
  isByMouse,
  opener,
  label,
  close,
  children,
}: Opening & { label: string; close: () => void; children: ReactNode }) {
  const [menu, setMenu] = useState<HTMLElement | null>(null)
  const { floatingStyles } = useFloating({
    elements: { reference: place, floating: menu },
    strategy: 'fixed',
    placement: 'bottom-start',
    middleware: [flip(), shift({ padding: 8 })],
  })
  const sidePanel = use(SidePanelContext)
  useLayoutEffect(() => {
    sidePanel?.setIsDisabled(true)
    return () => sidePanel?.setIsDisabled(false)
  }, [sidePanel])
  useEffect(() => {
    const first = isByMouse ? menu : itemsOf(menu)[0]
    first?.focus({ preventScroll: true })
  }, [menu, isByMouse])

  const claimEscape = useClaimEscape()
  const choose = (action?: () => void) => {
    // Before the action, which may open a side panel or move the focus.
    flushSync(close)
    if (opener instanceof HTMLElement) opener.focus({ preventScroll: true })
    action?.()
  }
  const closeByKey = (event: KeyboardEvent) => {
    // The focus stays above the backdrop.
    if (event.key === 'Tab') event.preventDefault()
    if (event.defaultPrevented || !isEscapePress(event)) return
    claimEscape(event)
    event.preventDefault()
    choose()
  }
  const closeByClick = (event: MouseEvent) => {
    event.preventDefault()
    choose()
  }
  return createPortal(
    <MenuContext value={choose}>
      {/* In React's eyes the menu lies in its owner, which must not take a click on it for its own. */}
      <Layer {...layerMarker} onKeyDown={closeByKey} onClick={stop} onContextMenu={stop}>
        <Backdrop onClick={closeByClick} onContextMenu={closeByClick} />
        <MenuList ref={setMenu} aria-label={label} style={floatingStyles}>
          {children}
        </MenuList>
      </Layer>
    </MenuContext>,
    document.body,
  )
}

const stop = (event: SyntheticEvent) => event.stopPropagation()

/** Without those of sub-menus. */
const itemsOf = (menu: Element | null) =>
  [...(menu?.querySelectorAll<HTMLElement>('[role^="menuitem"]:enabled') ?? [])].filter((item) => item.closest('[role="menu"]') === menu)

/** `leave` closes a sub-menu. */
function MenuList({ leave, ...props }: ComponentPropsWithRef<'div'> & { leave?: () => void }) {
  const moveByKey = (event: KeyboardEvent<HTMLElement>) => {
    if (event.defaultPrevented) return
    if (leave && (event.key === 'ArrowLeft' || isEscapePress(event))) {
      event.preventDefault()
      leave()
    }
    if (['ArrowLeft', 'ArrowRight'].includes(event.key)) return
    const items = itemsOf(event.currentTarget)
    const next = entryByKey(event.key, items.indexOf(document.activeElement as HTMLElement), items.length)
    if (next === undefined) return
    event.preventDefault()
    items[next]?.focus()
  }
  return <Menu role="menu" tabIndex={-1} onKeyDown={moveByKey} {...props} />
}

export interface MenuItemProps {
  onClick: () => void
  /** True or false makes it an entry that is switched on and off. */
  isChecked?: boolean
  isDisabled?: boolean
  children: ReactNode
}

export function MenuItem({ onClick, isChecked, isDisabled, children }: MenuItemProps) {
  const choose = use(MenuContext)
  return (
    <Item
      role={isChecked === undefined ? 'menuitem' : 'menuitemcheckbox'}
      aria-checked={isChecked}
      disabled={isDisabled}
      onClick={() => choose(onClick)}
    >
      {children}
      {isChecked && <CheckmarkIcon size={14} />}
    </Item>
  )
}

export const MenuDivider = () => <HorizontalRule style={{ marginBlock: 8 }} />

/** An entry that opens entries of its own beside it. */
export function SubMenu({ text, children }: { text: string; children: ReactNode }) {
  const [isOpen, setOpen] = useState(false)
  const [item, setItem] = useState<HTMLElement | null>(null)
  const [menu, setMenu] = useState<HTMLElement | null>(null)
  const { floatingStyles } = useFloating({
    elements: { reference: item, floating: menu },
    placement: getComputedStyle(document.body).direction === 'rtl' ? 'left-start' : 'right-start',
    // The first entry stands beside this one.
    middleware: [offset({ crossAxis: -menuPadding }), flip(), shift({ padding: 8 })],
  })

  const closing = useRef<number>(undefined)
  const keepOpen = () => {
    clearTimeout(closing.current)
    setOpen(true)
  }
  // The mouse may cross other entries on its way into the menu.
  const closeLater = () => {
    closing.current = window.setTimeout(() => setOpen(false), 300)
  }
  useEffect(() => () => clearTimeout(closing.current), [])

  const enter = () => {
    flushSync(keepOpen)
    itemsOf(item?.nextElementSibling ?? null)[0]?.focus()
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
        {text}
        <ChevronRightIcon size={12} />
      </Item>
      {isOpen && (
        <MenuList ref={setMenu} aria-label={text} leave={leave} style={floatingStyles}>
          {children}
        </MenuList>
      )}
    </div>
  )
}

const Layer = kitElement('div')({ position: 'fixed', inset: 0, zIndex: layerZIndex })

const Backdrop = kitElement('div')({ position: 'absolute', inset: 0 })

const menuPadding = 8

const Menu = kitElement('div')(({ theme }) => ({
  boxSizing: 'border-box',
  width: 'max-content',
  minWidth: 180,
  maxWidth: 320,
  paddingBlock: menuPadding,
  borderRadius: 4,
  outline: 'none',
  // It has its place only a moment after it appeared, and must not travel there.
  transition: 'none',
  background: paletteColorForMode('white', 'grey4', theme.mode),
  boxShadow: '0 4px 16px rgba(0,0,0,0.4)',
}))

const Item = kitElement(UnstyledButton)(({ theme }) => ({
  display: 'flex',
  alignItems: 'center',
  justifyContent: 'space-between',
  gap: 24,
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
