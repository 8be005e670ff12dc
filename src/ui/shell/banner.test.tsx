import { expect, test, vi } from 'vitest'
import { renderScene } from '../kit/gallery/render-scene'
import { RouteHistory } from '../kit/window-frame/route-history'
import { RouteHistoryContext } from '../kit/window-frame/routes'
import { BannerNotificationService, NotificationBanner } from './banner'

test('A notice stays for five seconds from its last change, and no longer than the screen', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  try {
    const service = new BannerNotificationService()
    const history = new RouteHistory('/calendar')
    const screen = await renderScene(() => (
      <RouteHistoryContext value={history}>
        <NotificationBanner service={service} />
      </RouteHistoryContext>
    ))
    const shown = () => screen.container.textContent
    service.show('operation failed', { type: 'error', text: 'Not moved' })
    await vi.waitFor(() => expect(shown()).toContain('Not moved'))
    vi.advanceTimersByTime(4900)
    service.show('operation failed', { type: 'error', text: 'Not deleted', onClose: service.hide })
    await vi.waitFor(() => expect(shown()).toContain('Not deleted'))
    vi.advanceTimersByTime(4900)
    expect(service.isVisible).toBe(true)
    vi.advanceTimersByTime(300)
    expect([service.isVisible, service.props]).toEqual([false, {}])

    service.show('create success')
    history.push('/workouts')
    expect(service.isVisible).toBe(false)
  } finally {
    vi.useRealTimers()
  }
})
