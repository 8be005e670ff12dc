/*
 * Tests what a member sees and hears of the feedback components: the announced and drawn progress,
 * the separate clicks of a notification, and how long a saved message stays. Scenes are rendered
 * in a real browser, while the saved message runs on a test clock that moves only when told to.
 */
import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { TestClock } from '../../../core/clock'
import { renderScene } from '../gallery/render-scene'
import { RenderErrorBoundary } from '../window-frame/render-error-boundary'
import { InlineNotification } from './inline-notification'
import { ProgressBar } from './progress-bar'
import { SavedConfirmation } from './saved-confirmation'
import { SavedMessage } from './saved-message'

// Each row holds the fraction, its announced text and the width in a bar of 400 px. 0.426 is
// announced rounded, as 43%, but drawn exactly: 0.426 × 400 = 170.4.
test.each([
  [0, '0%', 0],
  [0.426, '43%', 170.4],
  [1, '100%', 400],
])('Progress of %d is announced as %s', async (percentComplete, text, width) => {
  const screen = await renderScene(() => (
    <div style={{ width: 400 }}>
      <ProgressBar percentComplete={percentComplete} aria-label="Download" />
    </div>
  ))
  const bar = screen.getByRole('progressbar', { name: 'Download' })
  await expect.element(bar).toHaveAttribute('aria-valuetext', text)
  await expect.element(bar).toHaveAttribute('aria-valuenow', String(percentComplete))
  await expect.poll(() => screen.getByTestId('progressBarForeground').element().getBoundingClientRect().width).toBeCloseTo(width, 0)
})

// NaN is neither below 0 nor above 1, so comparing with these two bounds alone would let it
// through. The boundary turns the thrown error into the dialog that is looked for.
test.each([-0.01, 1.01, Number.NaN])('Progress of %d throws an error', async (percentComplete) => {
  const screen = await renderScene(() => (
    <RenderErrorBoundary tag="Test">
      <ProgressBar percentComplete={percentComplete} />
    </RenderErrorBoundary>
  ))
  await expect.element(screen.getByRole('alertdialog')).toBeVisible()
})

test('A notification can be pressed, and closed without being pressed', async () => {
  const onClick = vi.fn()
  const onClose = vi.fn()
  const screen = await renderScene(() => (
    <InlineNotification type="error" text="Not saved" onClick={onClick} useCloseButton onClose={onClose} />
  ))
  await userEvent.click(screen.getByRole('button', { name: 'Close' }))
  expect({ onClickCallsCount: onClick.mock.calls.length, onCloseCallsCount: onClose.mock.calls.length }).toEqual({
    onClickCallsCount: 0,
    onCloseCallsCount: 1,
  })
  // The mocks keep counting across both clicks, so `onClose` stays at 1 while `onClick` rises to
  // 1.
  await userEvent.click(screen.getByText('Not saved'))
  expect({ onClickCallsCount: onClick.mock.calls.length, onCloseCallsCount: onClose.mock.calls.length }).toEqual({
    onClickCallsCount: 1,
    onCloseCallsCount: 1,
  })
})

test('"Saved" shows for three seconds after the latest save, then fades and disappears', async () => {
  const clock = new TestClock()
  const confirmation = new SavedConfirmation(clock)
  const at = () => <SavedMessage show={confirmation.shown} />
  confirmation.set(true)
  clock.pass(2000)
  // Starts the three seconds anew. At 4000 ms the first save alone would have run out at 3000, but
  // the latest is only 2000 ms old, so the message still shows.
  confirmation.set(true)
  clock.pass(2000)
  const screen = await renderScene(at)
  await expect.element(screen.getByText('Saved')).toBeVisible()
  clock.pass(1000)
  // `at` reads `shown` anew, which passes the changed value on to the message.
  await screen.rerender(at())
  await expect.element(screen.getByText('Saved')).not.toBeInTheDocument()
  confirmation.dispose()
  // After `dispose`, another save must leave no timer waiting on the clock.
  confirmation.set(true)
  expect(clock.waiting).toBe(0)
})
