import { expect, test } from 'vitest'
import { RouteHistory } from '../kit/window-frame/route-history'
import { NavigationHistory } from './navigation-history'

function open(path?: string) {
  const route = new RouteHistory(path)
  const history = new NavigationHistory(route)
  return {
    history,
    go: route.push,
    at: () => {
      const { pathname, search, hash, state } = route.location
      return [pathname + search + hash, state]
    },
  }
}

test('Going back visits the previous screens with their state, and finally the fallback', () => {
  const { history, go, at } = open()
  go('/calendar?date=2026-03-01#today', { scroll: 100 })
  go('/workouts')
  go('/')
  go('/workouts')
  go('/devices')
  expect(history.lastScreen).toBe('/workouts')
  const steps = [1, 2, 3].map(() => {
    history.goBack('/welcome')
    return at()
  })
  expect(steps).toEqual([
    ['/workouts', undefined],
    ['/calendar?date=2026-03-01#today', { scroll: 100 }],
    ['/welcome', undefined],
  ])
})

test('A replaced screen is skipped when going back', () => {
  const { history, go, at } = open()
  go('/calendar')
  go('/workouts')
  history.replace('/workouts/custom')
  expect(history.lastScreen).toBe('/calendar')
  history.goBack('/welcome')
  expect(at()).toEqual(['/calendar', undefined])
})

test("Going back can reach the window's first screen", () => {
  const { history, go, at } = open('/welcome')
  go('/calendar')
  history.goBack('/devices')
  expect(at()).toEqual(['/welcome', undefined])
})

test('Going back skips a ride or room that a link has replaced', () => {
  const { history, go, at } = open('/calendar')
  go('/workoutplayer/2103')
  go('/join-group-workout/FULL')
  go('/join-group-workout/K7R4QX')
  history.replace('/workoutplayer/group:1')
  history.goBack('/welcome')
  expect(at()).toEqual(['/calendar', undefined])
})
