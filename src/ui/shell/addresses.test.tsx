import { expect, test } from 'vitest'
import { redirectFrom } from './addresses'

test.each([
  ['/calendar', '/webview/calendar'],
  ['/plans/plan-builder', '/webview/plans'],
  ['/nowhere', '/webview/career, lost'],
  ['/webview/nowhere', '/webview/career, lost'],
  ['/webview/career/health', undefined],
  ['/offline-view/calendar', undefined],
  ['/workoutPlayer/2103', undefined],
  ['/devices', undefined],
])('%s leads to %s', (from, to) => {
  const redirect = redirectFrom(from)
  expect(redirect && `${redirect.to}${redirect.isLost ? ', lost' : ''}`).toBe(to)
})
