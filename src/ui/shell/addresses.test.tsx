import { expect, test } from 'vitest'
import { redirectFrom } from './addresses'

test.each([
  ['/calendar', '/webview/calendar'],
  ['/calendar/2026', '/webview/calendar'],
  ['/plans/plan-builder/7?activityId=b', '/webview/plans/plan-builder/7?activityId=b'],
  ['/nowhere', '/webview/career, lost'],
  ['/webview/nowhere', '/webview/career, lost'],
  ['/webview/career/health', undefined],
  ['/offline-view/calendar', undefined],
  ['/workoutPlayer/2103', undefined],
  ['/devices', undefined],
])('the address %s leads to %s', (from, to) => {
  const [pathname = '', search] = from.split(/(?=\?)/)
  const redirect = redirectFrom(pathname, search)
  expect(redirect && `${redirect.to}${redirect.isLost ? ', lost' : ''}`).toBe(to)
})
