/*
 * Operates rendered menus by keyboard and mouse, and checks where the focus goes and that an entry
 * acts only after its menu has closed. Two tests share a context menu with a disabled entry, a
 * sub-menu and a check box, whose actions write to a log. The last test searches the menu of a
 * button by typing.
 */
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { renderScene } from './gallery/render-scene'
import { ContextMenu, MenuButton, MenuItem, SubMenu } from './menu'
import type { NavigationStore } from './side-panel/navigation-store'
import { SidePanelContext } from './side-panel/side-panel-context'

async function renderMenu() {
  // Has just the member that an open menu calls. The menu sets the flag while it's mounted and
  // clears it when it's removed, so the flag tells whether the menu is still there.
  const sidePanel = { isDisabled: false, setIsDisabled: (isDisabled: boolean) => void (sidePanel.isDisabled = isDisabled) }
  const log: (string | null | undefined)[] = []
  // Each action logs two values, its name and the text of the focused element. Choosing "Ridden"
  // gives 'ridden' and 'Card', as the focus is back on the card by then.
  const act = (name: string) => () => log.push(sidePanel.isDisabled ? 'too early' : name, document.activeElement?.textContent)
  const openPanel = vi.fn()
  await renderScene(() => (
    <SidePanelContext value={sidePanel as unknown as NavigationStore}>
      <ContextMenu
        aria-label="Activity"
        onClick={openPanel}
        entries={
          <>
            <MenuItem onClick={act('edit')}>Edit</MenuItem>
            <MenuItem onClick={act('delete')} isDisabled>
              Delete
            </MenuItem>
            <SubMenu text="Copy">
              <MenuItem onClick={act('planned')}>Planned</MenuItem>
              <MenuItem onClick={act('ridden')}>Ridden</MenuItem>
            </SubMenu>
            <MenuItem onClick={act('complete')} isChecked>
              Complete
            </MenuItem>
          </>
        }
      >
        <button type="button">Card</button>
      </ContextMenu>
    </SidePanelContext>
  ))
  const card = page.getByRole('button', { name: 'Card' })
  return { card, log, openPanel, sidePanel, focus: () => document.activeElement?.textContent }
}

test('The keyboard opens a menu, moves through its entries, and in and out of a sub-menu', async () => {
  const { card, log, sidePanel, focus } = await renderMenu()
  card.element().focus()
  await userEvent.keyboard('{ContextMenu}')
  await expect.poll(focus).toBe('Edit')
  expect(sidePanel.isDisabled).toBe(true)
  // The disabled entry is skipped, which leaves Edit, Copy and Complete. ArrowUp on Edit, at index
  // 0, gives (-1 + 3) % 3 = 2, which is Complete. The first Escape closes only the sub-menu, and
  // the last one closes the whole menu.
  const steps: [string, string][] = [
    ['ArrowUp', 'Complete'],
    ['ArrowDown', 'Edit'],
    ['ArrowDown', 'Copy'],
    ['ArrowRight', 'Planned'],
    ['ArrowDown', 'Ridden'],
    ['Escape', 'Copy'],
    ['Enter', 'Planned'],
    ['ArrowLeft', 'Copy'],
    ['Tab', 'Copy'],
    ['Escape', 'Card'],
  ]
  for (const [key, expected] of steps) {
    await userEvent.keyboard(`{${key}}`)
    expect({ key, focus: focus() }).toEqual({ key, focus: expected })
  }
  await expect.element(page.getByRole('menu')).not.toBeInTheDocument()
  expect({ log, isDisabled: sidePanel.isDisabled }).toEqual({ log: [], isDisabled: false })
})

test('A right click opens a menu, and a chosen entry acts once the menu has closed', async () => {
  const { card, log, openPanel } = await renderMenu()
  await userEvent.click(card, { button: 'right' })
  // The sub-menu's entries aren't in the document until the mouse is over "Copy".
  await userEvent.hover(page.getByRole('menuitem', { name: 'Copy' }))
  await userEvent.click(page.getByRole('menuitem', { name: 'Ridden' }))
  // No polling is needed, as the menu closes and the action runs within the click itself.
  expect(log).toEqual(['ridden', 'Card'])
  await userEvent.click(card, { button: 'right' })
  await userEvent.click(page.getByRole('menuitemcheckbox', { name: 'Complete', checked: true }))
  expect(log).toEqual(['ridden', 'Card', 'complete', 'Card'])
  await userEvent.click(card, { button: 'right' })
  await expect.element(page.getByRole('menu', { name: 'Activity' })).toBeVisible()
  await userEvent.click(document.body, { position: { x: 5, y: 5 } })
  await expect.element(page.getByRole('menu')).not.toBeInTheDocument()
  // The menu is rendered inside the element that has this handler, so a click on an entry or the
  // backdrop would reach it if it bubbled up.
  expect(openPanel).not.toHaveBeenCalled()
})

test('Typing finds an entry of a menu', async () => {
  const log = vi.fn()
  const names = ['Settings', 'Devices', 'Device log', 'Show all']
  await renderScene(() => (
    <MenuButton
      entries={names.map((name) => (
        <MenuItem key={name} onClick={() => log(name)}>
          {name}
        </MenuItem>
      ))}
    >
      More
    </MenuButton>
  ))
  const button = page.getByRole('button', { name: 'More' })
  const choose = async (keys: string) => {
    button.element().focus()
    await userEvent.keyboard(`{Enter}${keys}{Enter}`)
    await expect.element(button).toHaveFocus()
  }
  // Each round starts on "Settings". In 'sh', the "s" moves on to "Show all", which also matches
  // the longer text. In 'dd', the repeated letter goes from "Devices" to "Device log". In 'device
  // l', the space continues the text instead of pressing the entry. No entry begins with 'x', so
  // the focus stays on "Settings".
  for (const keys of ['sh', 'dd', 'device l', 'x']) await choose(keys)
  expect(log.mock.calls.flat()).toEqual(['Show all', 'Device log', 'Device log', 'Settings'])
})
