import { expect, test } from 'vitest'
import { NavigationHistory, type RouteLocation } from './navigation-history'

function open() {
  const visited: [string, unknown?][] = []
  let tell = (_: RouteLocation) => {}
  const go = (path: string, state?: unknown) => {
    visited.push(state === undefined ? [path] : [path, state])
    const { pathname, search, hash } = new URL(path, 'http://window')
    tell({ pathname, search, hash, state })
  }
  const listen = (listener: typeof tell) => {
    tell = listener
    return () => {}
  }
  const history = new NavigationHistory({ push: go, replace: go, listen })
  return { history, go, visited, last: () => visited.at(-1) }
}

test('Going back leads over the screens of before, with what they were told, and then to the fallback', () => {
  const { history, go, last } = open()
  go('/calendar?date=2026-03-01#today', { scroll: 100 })
  go('/workouts')
  go('/')
  go('/workouts')
  go('/devices')
  expect(history.lastScreen).toBe('/workouts')
  const steps = [1, 2, 3].map(() => {
    history.goBack('/welcome')
    return last()
  })
  expect(steps).toEqual([['/workouts'], ['/calendar?date=2026-03-01#today', { scroll: 100 }], ['/welcome']])
})

test('A replaced screen is no step on the way back', () => {
  const { history, go, last } = open()
  go('/calendar')
  go('/workouts')
  history.replace('/workouts/custom')
  expect(history.lastScreen).toBe('/calendar')
  history.goBack('/welcome')
  expect(last()).toEqual(['/calendar'])
})
