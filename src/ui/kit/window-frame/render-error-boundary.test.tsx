import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { type ErrorReporter, setErrorReporter } from '../../../core/background-errors'
import { renderScene } from '../gallery/render-scene'
import { RenderErrorBoundary, type RenderErrorBoundaryProps } from './render-error-boundary'
import { ScreenServicesContext } from './screen-services'

const sendError = vi.fn()
setErrorReporter({ sendError } as Partial<ErrorReporter> as ErrorReporter)

let fails = true
const Screen = () => {
  if (fails) throw new Error('flat tyre')
  return 'Calendar'
}

async function show(props: Partial<RenderErrorBoundaryProps> = {}) {
  fails = true
  sendError.mockClear()
  const logger = { logWithIndexing: vi.fn(), logWithoutIndexing: vi.fn() }
  const listeners = new Set<() => void>()
  const services = {
    logger: () => logger,
    trackPageView: vi.fn(),
    trackClick() {},
    toggleTheme() {},
    goBack: vi.fn(),
    onNavigation: (listener: () => void) => {
      listeners.add(listener)
      return () => listeners.delete(listener)
    },
  }
  const screen = await renderScene(() => (
    <ScreenServicesContext value={services}>
      <p>Around</p>
      <RenderErrorBoundary tag="Test" {...props}>
        <Screen />
      </RenderErrorBoundary>
    </ScreenServicesContext>
  ))
  return { screen, logger, listeners, services }
}

test('An error is logged, its dialog takes the focus, and the member can leave the failed part', async () => {
  const { screen, logger, services } = await show()
  await expect.element(screen.getByText('Around')).toBeInTheDocument()
  await expect.element(screen.getByRole('alertdialog', { name: 'Something Went Wrong' })).toBeVisible()
  expect(logger.logWithIndexing.mock.lastCall?.[0]).toMatch(/^Rendering a component failed: Error: flat tyre.*at Screen/s)
  expect(sendError.mock.lastCall?.[0]).toEqual(new Error('flat tyre'))
  expect(services.trackPageView.mock.calls).toEqual([['something_went_wrong']])
  fails = false
  await userEvent.keyboard('{Enter}')
  expect(services.goBack.mock.calls).toEqual([['/calendar']])
  await expect.element(screen.getByText('Calendar')).toBeVisible()
})

test('A failed part can be closed by its parent, and stays out of the crash reports if it should', async () => {
  const onDismissError = vi.fn(() => (fails = false))
  const { screen, logger, services } = await show({ onDismissError, actionText: 'Close', withoutIndexing: true })
  expect({
    logWithoutIndexingCallsCount: logger.logWithoutIndexing.mock.calls.length,
    sendErrorCallsCount: sendError.mock.calls.length,
  }).toEqual({ logWithoutIndexingCallsCount: 1, sendErrorCallsCount: 0 })
  await userEvent.click(screen.getByRole('button', { name: 'Close' }))
  expect({ onDismissErrorCallsCount: onDismissError.mock.calls.length, goBackCallsCount: services.goBack.mock.calls.length }).toEqual({
    onDismissErrorCallsCount: 1,
    goBackCallsCount: 0,
  })
  await expect.element(screen.getByRole('alertdialog')).not.toBeInTheDocument()
})

test('Another screen clears the error, and no listener remains', async () => {
  const { screen, listeners } = await show()
  fails = false
  for (const listener of listeners) listener()
  await expect.element(screen.getByText('Calendar')).toBeVisible()
  await screen.unmount()
  expect(listeners.size).toBe(0)
})
