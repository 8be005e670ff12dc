/*
 * Shows menus that are open from the start, as each scene triggers its own menu in an effect after
 * it's mounted. Where a sub-menu should be open too, a timer then clicks its entry. The entries do
 * nothing when chosen, apart from the check box, which keeps its state in the scene.
 */
import { useEffect, useRef, useState } from 'react'
import { Narrow } from './gallery/layout'
import { MoreIcon } from './icons/icons'
import { ContextMenu, MenuButton, MenuDivider, MenuItem, SubMenu } from './menu'
import { Paragraph } from './text'

const nothing = () => {}

/** A context menu, open from the start. A right click opens it again. */
export const ForAnActivity = () => {
  const card = useRef<HTMLDivElement>(null)
  const [isComplete, setComplete] = useState(true)
  useEffect(() => {
    // The event has to bubble, as the handler is on the `ContextMenu` wrapper around the card. The
    // menu opens at these coordinates. `button` stays 0 rather than 2, so the menu counts as
    // opened by keyboard.
    const press = { bubbles: true, cancelable: true, clientX: 8, clientY: 60 }
    card.current?.dispatchEvent(new MouseEvent('contextmenu', press))
    // The sub-menu's entry exists only once the menu has been rendered, so the click waits for a
    // timer.
    setTimeout(() => document.querySelector<HTMLElement>('[aria-haspopup="menu"]')?.click())
  }, [])
  return (
    <ContextMenu
      aria-label="Activity"
      entries={
        <>
          <MenuItem onClick={nothing}>Edit Activity</MenuItem>
          <SubMenu text="Copy Activity">
            <MenuItem onClick={nothing}>As planned, 1:30 h</MenuItem>
            <MenuItem onClick={nothing}>As ridden, 1:12 h</MenuItem>
          </SubMenu>
          <MenuItem onClick={nothing} isDisabled>
            Delete Activity
          </MenuItem>
          <MenuDivider />
          <MenuItem isChecked={isComplete} onClick={() => setComplete(!isComplete)}>
            Mark as Complete
          </MenuItem>
        </>
      }
    >
      <div ref={card} style={{ width: 300, padding: 24, border: '1px solid' }}>
        <Paragraph>Evening ride</Paragraph>
      </div>
    </ContextMenu>
  )
}

/** A menu taller than the window, to check that every entry can be reached. */
export const OfAButton = () => {
  const button = useRef<HTMLButtonElement>(null)
  useEffect(() => button.current?.click(), [])
  // In the window's bottom right corner, there's hardly any room below the button for the
  // requested placement `bottom-end`.
  return (
    <div style={{ position: 'fixed', right: 24, bottom: 24 }}>
      <MenuButton
        ref={button}
        variant="secondary"
        isSquare
        aria-label="More"
        placement="bottom-end"
        entries={Array.from({ length: 30 }, (_, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: an entry has no other key.
          <MenuItem key={index} onClick={nothing}>
            {`Interval ${index + 1}`}
          </MenuItem>
        ))}
      >
        <MoreIcon />
      </MenuButton>
    </div>
  )
}

export const German = () => {
  const button = useRef<HTMLButtonElement>(null)
  useEffect(() => {
    button.current?.click()
    // The menu's button has `aria-haspopup="menu"` as well. Without `[role="menu"]`, the selector
    // could find that button instead of the sub-menu's entry.
    setTimeout(() => document.querySelector<HTMLElement>('[role="menu"] [aria-haspopup="menu"]')?.click())
  }, [])
  return (
    <Narrow>
      <MenuButton
        ref={button}
        entries={
          <>
            <MenuItem icon={MoreIcon} onClick={nothing}>
              Schwellenleistungsbestimmungsergebnisse anzeigen
            </MenuItem>
            <MenuItem isChecked onClick={nothing}>
              Trainingsbelastungsberechnungsgrundlagen
            </MenuItem>
            <SubMenu text="Trainingseinheit kopieren">
              <MenuItem onClick={nothing}>Wie ursprünglich vorgesehen, 1:30 h</MenuItem>
            </SubMenu>
          </>
        }
      >
        Weitere Einstellungsmöglichkeiten
      </MenuButton>
    </Narrow>
  )
}
