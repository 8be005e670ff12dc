/*
 * Drives the tooltip in a browser by mouse, keyboard, touch and scrolling. Each test renders it
 * with `renderTooltip`, acts on it, and compares `state()`: the values that `onOpenChange` has
 * received so far, in order, then the bubble's visibility now. This history grows during a test,
 * so [true, false, 'hidden'] stands for one opening and one closing. Checks poll where a change
 * may arrive after the action has returned.
 */
import { useState } from 'react'
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { renderScene } from './gallery/render-scene'
import { tap } from './gallery/touch'
import { Tooltip, type TooltipProps } from './tooltip'

async function renderTooltip(props: Partial<TooltipProps> = {}) {
  const onOpenChange = vi.fn()
  // Does nothing until the first render replaces it with the state setter, which exists only
  // inside the component.
  let change = (_: Partial<TooltipProps>) => {}
  const screen = await renderScene(() => {
    // Spread after `props`, so these values win. Each change replaces the previous one as a whole,
    // and an empty object brings back the initial props.
    const [changed, setChanged] = useState<Partial<TooltipProps>>({})
    change = setChanged
    return (
      <div style={{ padding: 100 }}>
        <button type="button">Before</button>
        <Tooltip toggleElement="Toggle" text="Bubble" onOpenChange={onOpenChange} {...props} {...changed} />
        <button type="button">After</button>
      </div>
    )
  })
  // The mouse starts beside the tooltip, so that it doesn't open the tooltip of the next test.
  await userEvent.hover(page.getByRole('button', { name: 'After' }))
  // Waits for the starting state, as a bubble left open by the mouse would add calls to the test's
  // history.
  await expect.poll(() => getComputedStyle(bubble()).visibility).toBe(props.active ? 'visible' : 'hidden')
  // Forgets calls made during setup, so that the history begins with the test's own actions.
  onOpenChange.mockClear()
  return {
    screen,
    change: (props: Partial<TooltipProps>) => change(props),
    toggle: page.getByText('Toggle').element() as HTMLElement,
    /** All values passed to `onOpenChange`, and whether the tooltip is visible now. */
    state: () => [...onOpenChange.mock.calls.flat(), getComputedStyle(bubble()).visibility],
  }
}

/**
 * The bubble is the element with an id inside the portal. This is null while the tooltip is
 * disabled and not active, as no bubble is rendered then.
 */
const bubble = () => document.querySelector('[data-mosswhorl-tooltip-portal] [id]') as HTMLElement
const after = () => page.getByRole('button', { name: 'After' })

test('A mouse opens the bubble, may move into it, and closes it by leaving', async () => {
  const { toggle, state } = await renderTooltip()
  await userEvent.hover(toggle)
  await expect.poll(state).toEqual([true, 'visible'])
  await userEvent.hover(bubble())
  // Gives a delayed closing time to happen. Polling would succeed at once here and prove nothing.
  await new Promise((resolve) => setTimeout(resolve, 200))
  expect(state()).toEqual([true, 'visible'])
  await userEvent.hover(after())
  await expect.poll(state).toEqual([true, false, 'hidden'])
})

test('The focus opens the bubble; moving on closes it, and so does Escape, which then closes nothing else', async () => {
  const { toggle, state } = await renderTooltip()
  const others: boolean[] = []
  // Notes for each Escape whether it had been handled before it got here: true for the press that
  // closes the bubble, false for the next one.
  const listen = (event: KeyboardEvent) => event.key === 'Escape' && others.push(event.defaultPrevented)
  document.addEventListener('keydown', listen)
  // Puts the focus just before the toggle, so that a single Tab reaches it.
  await userEvent.click(page.getByRole('button', { name: 'Before' }))
  await userEvent.tab()
  expect([document.activeElement, getComputedStyle(toggle).outlineStyle, ...state()]).toEqual([toggle, 'solid', true, 'visible'])
  await userEvent.keyboard('{Escape}{Escape}')
  expect({ others, state: state() }).toEqual({ others: [true, false], state: [true, false, 'hidden'] })
  await userEvent.tab()
  await userEvent.tab({ shift: true })
  // Skips the first opening and closing, which were checked above.
  expect(state().slice(2)).toEqual([true, 'visible'])
  await userEvent.tab()
  expect(state().slice(3)).toEqual([false, 'hidden'])
  document.removeEventListener('keydown', listen)
})

test('A tap opens the bubble; the next tap closes it, and so does a touch elsewhere', async () => {
  const { toggle, state } = await renderTooltip()
  await tap(toggle)
  await expect.poll(state).toEqual([true, 'visible'])
  await tap(bubble())
  expect(state()).toEqual([true, 'visible'])
  await tap(toggle)
  await expect.poll(state).toEqual([true, false, 'hidden'])
  await tap(toggle)
  await expect.poll(state).toEqual([true, false, true, 'visible'])
  await tap(after().element())
  await expect.poll(state).toEqual([true, false, true, false, 'hidden'])
})

// The press comes first in the expected values, then the calls, then the visibility. With touch
// disabled there's no call, although the tap still focuses the button.
test.each([
  [false, ['pressed', true, 'visible']],
  [true, ['pressed', 'hidden']],
])('A tap presses the button under a tooltip, and opens the bubble unless touch is disabled: %s', async (isTouchDisabled, expected) => {
  const press = vi.fn(() => 'pressed')
  const toggleElement = (
    <button type="button" onClick={press}>
      Toggle
    </button>
  )
  const { toggle, state } = await renderTooltip({ toggleElement, isToggleInteractive: true, isTouchDisabled })
  await tap(toggle)
  await expect.poll(() => [...press.mock.results.map(({ value }) => value), ...state()]).toEqual(expected)
  // The description must be on the button itself, not on the span around it, as the button is what
  // has the focus.
  expect({ activeElement: document.activeElement, attribute: toggle.getAttribute('aria-describedby') }).toEqual({
    activeElement: toggle,
    attribute: bubble().id,
  })
})

test('The bubble closes when its toggle is scrolled away, but not when something else is scrolled', async () => {
  const { toggle, state } = await renderTooltip()
  const near = document.querySelector('main') as HTMLElement
  const far = document.createElement('div')
  for (const box of [near, far]) {
    Object.assign(box.style, { height: '300px', minHeight: 0, overflow: 'auto' })
    // Content of 900 px in a box of 300 px, so that both boxes can scroll.
    box.append(Object.assign(document.createElement('p'), { style: 'height: 900px' }))
  }
  document.body.append(far)
  await new Promise((resolve) => setTimeout(resolve, 50))
  toggle.focus()
  far.scrollTop = 10
  // Scroll events arrive later than the assignment, so an unwanted closing needs time to show.
  await new Promise((resolve) => setTimeout(resolve, 50))
  expect(state()).toEqual([true, 'visible'])
  near.scrollTop = 10
  await expect.poll(state).toEqual([true, false, 'hidden'])
  far.remove()
})

test('A disabled bubble closes and reports that; enabled again, it opens if the toggle still has the focus', async () => {
  const { screen, toggle, change, state } = await renderTooltip()
  // Only the calls, without the visibility at the end.
  const heard = () => state().slice(0, -1)
  toggle.focus()
  await expect.poll(heard).toEqual([true])
  change({ isDisabled: true })
  await expect.poll(() => bubble()).toBe(null)
  change({})
  // `state` can't read the style of a missing bubble, so this waits until there is one again.
  await expect.poll(() => bubble() && state()).toEqual([true, false, true, 'visible'])
  const last = vi.fn()
  change({ onOpenChange: last, text: 'New' })
  // The new text shows that the new handler has been rendered too. Swapping handlers while open
  // reports nothing; the closing goes to the latest one, hence a single false for `last`.
  await expect.poll(() => bubble().textContent).toBe('New')
  await screen.unmount()
  expect({ lastCalls: last.mock.calls, querySelector: document.querySelector('[data-mosswhorl-tooltip-portal]') }).toEqual({
    lastCalls: [[false]],
    querySelector: null,
  })
})

test('The focus returns from a closing bubble to its toggle, without opening the bubble again', async () => {
  const { toggle, state } = await renderTooltip({ children: <a href="#more">More</a> })
  // Opened by mouse, so the toggle gets the focus for the first time when the bubble closes. A
  // second true in the history would mean that this focus had reopened it.
  await userEvent.hover(toggle)
  await expect.element(page.getByRole('link')).toBeVisible()
  page.getByRole('link').element().focus()
  await userEvent.keyboard('{Escape}')
  expect([document.activeElement, ...state()]).toEqual([toggle, true, false, 'hidden'])
})

test('An active bubble is always visible, and Escape does not close it', async () => {
  // `active` wins over `isDisabled`. Such a bubble has no tooltip role but still describes its
  // toggle, and `onOpenChange` isn't called for it.
  const { toggle, state } = await renderTooltip({ active: true, isDisabled: true })
  toggle.focus()
  await userEvent.keyboard('{Escape}')
  expect([bubble().role, toggle.getAttribute('aria-describedby'), ...state()]).toEqual([null, bubble().id, 'visible'])
})
