/*
 * Renders single parts inside a real card and checks what a member or a screen reader gets from
 * them. Each test goes through `show`, because the parts take variant, layout and state from the
 * card around them. The tests measure positions as well as text, so they need an environment that
 * really lays out the page.
 */
import type { ReactNode } from 'react'
import { expect, test } from 'vitest'
import { ActivityType } from '../../../enums/activity'
import { RacePriority } from '../../../enums/calendar'
import { ExternalService } from '../../../enums/services'
import { renderScene } from '../../kit/gallery/render-scene'
import { Card, CardOrientation, type CardProps } from './card'
import type { MetaProps } from './card-meta'
import { cardMetaLines, WorkoutCardVariant } from './figures'

/**
 * `look` comes after the defaults, so a test names only the properties that matter to it.
 */
const show = (children: ReactNode, look: Partial<CardProps> = {}) =>
  renderScene(() => (
    <Card variant={WorkoutCardVariant.Workout} orientation={CardOrientation.LandscapeSmall} {...look}>
      {children}
    </Card>
  ))

const level = { progressionName: 'Threshold', progressionLevel: 4.5, progressionLevelPlanned: 5 }

test.each<[keyof typeof WorkoutCardVariant, MetaProps, string, boolean?]>([
  ['Workout', level, 'Threshold 4.5'],
  ['Workout', level, 'Threshold 4.5 / 5.0', true],
  ['Bike', level, 'Threshold 4.5', true],
  ['Bike', {}, 'Bike'],
  ['EBike', {}, ''],
  ['Bike', { sport: 'E-Biking', subSport: 'EBikeMountain' }, 'E-Bike'],
  ['Ski', { sport: 'Ski', subSport: 'Roller' }, 'Nordic Ski'],
  ['Other', { activityType: ActivityType.Transition }, 'Transition'],
  ['Other', { activityType: ActivityType.Rest }, 'Activity'],
  ['GroupRide', { ...level, difficultyRating: 'Easy' }, 'Easy'],
  ['Run', level, 'Run', true],
])('A %s card with %o has the description "%s"', async (variant, meta, text, isCompleted = false) => {
  const { container } = await show(<Card.Meta {...meta} />, { variant: WorkoutCardVariant[variant], isCompleted })
  expect(container.querySelector('main')!.textContent).toBe(text)
})

test('a race shows its priority, and only other activities show that they are complete', async () => {
  // Reads `aria-label` first, since the `title` of a priority lacks the letter. Unmounting ends
  // each render before the next look is tried.
  const signOf = async (look: Partial<CardProps>) => {
    const { container, unmount } = await show(<Card.Icons />, { isCompleted: true, ...look })
    const sign = container.querySelector('[title], [aria-label], title')
    const name = sign?.getAttribute('aria-label') ?? sign?.textContent
    await unmount()
    return name
  }
  expect(await signOf({})).toBe('Completed')
  expect(await signOf({ variant: WorkoutCardVariant.Race, racePriority: RacePriority.B })).toBe('Race Priority B')
  // `None` is a priority that has been set, so it hides the check mark even though the activity is
  // complete.
  expect(await signOf({ racePriority: RacePriority.None })).toBeUndefined()
})

test('a narrow card leaves out whole figures, and screen readers get durations in words', async () => {
  const lines = cardMetaLines({ duration: { hh: '01', mm: '00', ss: '05' }, tss: 92, kj: 1012, distance: '42.20', isMetric: true })
  const { container } = await show(<Card.Data data={lines} />, { style: { width: 120 } })
  const row = container.querySelector('main > div > div')!
  const bottom = row.getBoundingClientRect().bottom
  // A figure that doesn't fit wraps to a line below the row's visible height, so its top is not
  // above the row's bottom edge. At 120 pixels, two of the four figures stay on the first line.
  const isShown = [...row.children].map((figure) => figure.getBoundingClientRect().top < bottom)
  expect(isShown).toEqual([true, true, false, false])
  expect(row.textContent).toContain('1 hour 5 seconds')
})

test('services that have received the workout are listed in a fixed order, and more than two riders are shown as a number', async () => {
  const { Garmin, Wahoo, Zwift } = ExternalService
  // Wahoo is among the sources but missing from this map, so it must not be listed. Zwift comes
  // before Garmin here and in `source`, which shows that the output doesn't follow the order of
  // either.
  const state = new Map([Zwift, Garmin].map((service) => [service, true]))
  const riders = Array.from({ length: 5 }, () => ({ avatarUrl: 'data:,' }))
  const { container } = await show(
    <>
      <Card.SyncFooter source={[Zwift, Wahoo, Garmin]} sourceSyncedState={state} />
      <Card.GroupWorkoutAthletes attending={riders} />
    </>,
  )
  expect([...container.querySelectorAll('[role="img"]')].map((sign) => sign.getAttribute('aria-label'))).toEqual([
    'Ready on Garmin',
    'Ready on Zwift',
  ])
  // Five riders give two pictures and the text "+3".
  expect({ querySelectorAllCount: container.querySelectorAll('img').length, containerTextContent: container.textContent }).toEqual({
    querySelectorAllCount: 2,
    containerTextContent: expect.stringContaining('+3'),
  })
})
