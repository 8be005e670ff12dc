import { expect, test } from 'vitest'
import { MessageBus } from '../core/bus/message-bus'
import { MessageType } from '../core/bus/message-type'
import { TestClock } from '../core/clock'
import { DefaultLogger } from '../core/logging/default-logger'
import { HealthLaunchedSurfacesStore, WebSession } from './web-session'

test('The store returns the health pages of the signed-in member and reads them again after a minute', async () => {
  let answer: object = { success: true, status: 200, body: '["healthPage"]' }
  const asked: unknown[] = []
  const invoke = async (...request: unknown[]) => {
    asked.push(request)
    return answer
  }
  const credentials: { memberId: number | null } = { memberId: null }
  const bus = new MessageBus()
  const clock = new TestClock()
  const store = new HealthLaunchedSurfacesStore(new WebSession({ invoke }), credentials, bus, new DefaultLogger('test'), clock)
  store.init()
  expect(asked).toEqual([])

  credentials.memberId = 5
  expect(store.current()).toEqual([])
  await expect.poll(() => store.current()).toEqual(['healthPage'])
  expect(asked).toEqual([['calendar-webview-message', { type: 'fetch-in-view', path: '/app/api/member-health/launch-surfaces' }]])

  // When the new member's list of health pages can't be read, the previous member's isn't shown.
  answer = { success: false, error: 'No webview' }
  credentials.memberId = 6
  expect([store.current(), store.current()]).toEqual([[], []])
  clock.pass(60_001)
  answer = { success: true, status: 200, body: '["other"]' }
  store.current()
  await expect.poll(() => store.current()).toEqual(['other'])
  expect(asked).toHaveLength(3)

  // At the first request, the embedded page of the web application isn't loaded yet.
  answer = { success: false, error: 'No webview' }
  credentials.memberId = 7
  expect(store.current()).toEqual([])
  answer = { success: true, status: 200, body: '["healthPage"]' }
  await bus.publish({ type: MessageType.WebViewMessage, data: { msg: 'ready-to-display', ready: true } })
  await expect.poll(() => store.current()).toEqual(['healthPage'])
})
