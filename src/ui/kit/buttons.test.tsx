import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { Button, type ButtonProps, PressableTag } from './buttons'
import { renderScene } from './gallery/render-scene'
import { PlusIcon } from './icons/icons'

test.each<[string, ButtonProps, number]>([
  ['without an action', {}, 2],
  ['with an action', { onClick: () => {} }, 1],
  ['with an action, of type submit', { onClick: () => {}, type: 'submit' }, 2],
  ['that is busy', { isLoading: true }, 0],
  ['that is disabled', { disabled: true }, 0],
])('A button %s submits the form around it as often as it should', async (_, props, times) => {
  const submit = vi.fn((event: React.FormEvent) => event.preventDefault())
  const screen = await renderScene(() => (
    <form onSubmit={submit}>
      <input aria-label="Name" />
      <Button {...props}>Save</Button>
    </form>
  ))
  await userEvent.type(screen.getByLabelText('Name'), '{Enter}')
  await userEvent.click(screen.getByRole('button'), { force: true })
  expect(submit).toHaveBeenCalledTimes(times)
})

test('A busy button keeps its size and name, does not look disabled and ignores clicks', async () => {
  const onClick = vi.fn()
  const screen = await renderScene(() => (
    <Button onClick={onClick} isLoading={false}>
      Save
    </Button>
  ))
  const { width } = screen.getByRole('button').element().getBoundingClientRect()
  await screen.unmount()
  const busy = await renderScene(() => (
    <>
      <Button onClick={onClick} isLoading>
        Save
      </Button>
      <Button isLoading disabled />
    </>
  ))
  const button = busy.getByRole('button', { name: 'Save' })
  await userEvent.tab()
  await expect.element(button).toHaveFocus()
  await userEvent.keyboard('{Enter} ')
  await userEvent.click(button, { force: true })
  expect(onClick).not.toHaveBeenCalled()
  expect(button.element().getBoundingClientRect().width).toBe(width)
  expect(getComputedStyle(busy.getByRole('button', { disabled: true }).element()).opacity).toBe('1')
})

test.each([
  ['small', 24, 10],
  ['medium', 34, 14],
  ['large', 44, 18],
] as const)('A square %s button is %i px wide, and its icon %i px', async (level, size, iconSize) => {
  const { container } = await renderScene(() => (
    <Button level={level} isSquare aria-label="Add">
      <PlusIcon />
    </Button>
  ))
  const sizes = ['button', 'svg'].map((part) => container.querySelector(part)?.getBoundingClientRect())
  expect(sizes.map((rect) => [rect?.width, rect?.height])).toEqual([
    [size, size],
    [iconSize, iconSize],
  ])
})

test.each([
  [767, true],
  [768, false],
])('In a window of %i px, a button with `fullWidthMobile` fills its row: %s', async (width, isFull) => {
  await page.viewport(width, 400)
  const screen = await renderScene(() => <Button fullWidthMobile>Save</Button>)
  expect(screen.getByRole('button').element().clientWidth === width - 48).toBe(isFull)
})

test('An icon in a button keeps the colour and size that it was given, and the button grows with it', async () => {
  const { container } = await renderScene(() => (
    <Button isSquare aria-label="Add">
      <PlusIcon size={72} color="yellow" />
    </Button>
  ))
  const icon = container.querySelector('svg')!
  expect(getComputedStyle(icon).fill).toBe('rgb(250, 200, 0)')
  for (const element of [icon, page.getByRole('button').element()])
    expect(element.getBoundingClientRect()).toMatchObject({ width: 72, height: 72 })
})

test('A button shows the focus ring after a key, but not after a click', async () => {
  const screen = await renderScene(() => (
    <>
      <Button onClick={() => {}}>First</Button>
      <Button onClick={() => {}}>Second</Button>
    </>
  ))
  const outline = (name: string) => getComputedStyle(screen.getByRole('button', { name }).element()).outlineStyle
  await userEvent.click(screen.getByRole('button', { name: 'First' }))
  expect(outline('First')).toBe('none')
  await userEvent.tab()
  expect(outline('Second')).toBe('solid')
})

test('A button with an address is a link, unless `tag` says otherwise', async () => {
  const { container } = await renderScene(() => (
    <>
      <Button href="https://glimmerfenn.example/">Link</Button>
      <Button href="https://glimmerfenn.example/" tag="div" isLoading={false} stretch="wide" />
    </>
  ))
  const elements = [...(container.querySelector('main')?.children ?? [])]
  expect(elements.map(({ tagName }) => tagName)).toEqual(['A', 'DIV'])
  expect(elements[1]?.getAttributeNames().sort()).toEqual(['aria-busy', 'class', 'href'])
})

test('A held Enter key presses a button once', async () => {
  const onClick = vi.fn()
  await renderScene(() => <Button onClick={onClick}>5 Min</Button>)
  await userEvent.tab()
  await userEvent.keyboard('{Enter>3/}')
  expect(onClick).toHaveBeenCalledOnce()
})

test('A tile is pressed by Enter, Space and clicks, once each, and leaves the keys of its controls alone', async () => {
  const onClick = vi.fn()
  const tile = (disabled: boolean) => () => (
    <PressableTag onClick={onClick} disabled={disabled} onKeyDown={(event) => event.shiftKey && event.preventDefault()}>
      Tile <a href="#map">Map</a>
    </PressableTag>
  )
  const screen = await renderScene(tile(false))
  const button = screen.getByRole('button')
  const pressesAfter = async (act: () => unknown) => {
    onClick.mockClear()
    await act()
    return onClick.mock.calls.length
  }
  button.element().focus()
  expect(await pressesAfter(() => userEvent.keyboard('{Enter}'))).toBe(1)
  expect(await pressesAfter(() => userEvent.keyboard(' '))).toBe(1)
  expect(await pressesAfter(() => userEvent.keyboard('{Shift>}{Enter}{/Shift}'))).toBe(0)
  expect(await pressesAfter(() => userEvent.keyboard('{Shift>} {/Shift}'))).toBe(1)
  expect(await pressesAfter(() => userEvent.keyboard('{Enter>3/}'))).toBe(1)
  expect(await pressesAfter(() => userEvent.click(button, { position: { x: 5, y: 5 } }))).toBe(1)
  screen.getByRole('link').element().focus()
  expect(await pressesAfter(() => userEvent.keyboard(' {Enter}'))).toBe(0)
  await screen.unmount()
  const disabled = (await renderScene(tile(true))).getByRole('button', { disabled: true }).element()
  disabled.focus()
  expect(document.activeElement).toBe(disabled)
  expect(await pressesAfter(() => userEvent.keyboard('{Enter} '))).toBe(0)
  expect(await pressesAfter(() => userEvent.click(disabled, { force: true }))).toBe(0)
})
