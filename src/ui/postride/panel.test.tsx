import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import type { ProjectedLevel } from '../../domain/progression/zones'
import { Locale, MemberRole } from '../../enums/member'
import { ProgressionId } from '../../enums/progression'
import { i18n } from '../../members/locale/catalog'
import type { CelebrationData } from '../../postride/ride-result'
import { renderScene } from '../kit/gallery/render-scene'
import { PostWorkoutPanel } from './panel'
import { AfterRide } from './test-window'

const { Endurance, Tempo, Threshold, Sprint } = ProgressionId

const level = (progressionId: ProgressionId, previousDisplayLevel: number, displayFinalLevel: number): ProjectedLevel => ({
  progressionId,
  previousDisplayLevel,
  displayFinalLevel,
})

const celebration = (mainProgressionFinal: number, mainProgressionIncrease: number): CelebrationData => ({
  mainProgressionZone: 'Threshold',
  mainProgressionFinal,
  mainProgressionIncrease,
  secondaryProgressions: [],
  celebrate: mainProgressionIncrease > 0,
})

async function show(progressionLevels: ProjectedLevel[], celebrationData: CelebrationData | null, window: object = {}) {
  const pressed: string[] = []
  const page = await renderScene(() => (
    <AfterRide {...window}>
      <PostWorkoutPanel
        ftp={250}
        postWorkoutDetectionCheck={null}
        progressionLevels={progressionLevels}
        celebrationData={celebrationData}
        onNext={() => pressed.push('next')}
      />
    </AfterRide>
  ))
  const zones = () =>
    [...page.container.querySelectorAll('[data-progression-id]')].map((zone) => Number(zone.getAttribute('data-progression-id')))
  return { ...page, pressed, zones }
}

test.each([
  [
    'one rise outweighs a fall',
    [level(Tempo, 4, 3), level(Threshold, 4, 4.6)],
    celebration(4.6, 0.6),
    'Your Rider Levels Increased!',
    '4.6',
    '(+0.6)',
  ],
  ['nothing changes', [level(Threshold, 4, 4)], celebration(4, 0), 'Your Rider Levels Are Up-to-Date', '4.0', '(±0)'],
  [
    'a fall',
    [level(Tempo, 4, 4), level(Threshold, 4, 3.75)],
    celebration(3.75, -0.25),
    "We've updated your Rider Levels to optimize your training",
    '3.8',
    '(-0.2)',
  ],
] as const)('The heading and the large figure: %s', async (_, levels, celebrated, heading, figure, change) => {
  const { getByRole, getByText, pressed } = await show([...levels], celebrated)
  await expect.element(getByRole('heading', { name: heading })).toBeVisible()
  const caption = getByText('Primary Workout Zone').element().parentElement
  expect(caption?.parentElement?.textContent).toBe(`${figure}Primary Workout ZoneThreshold ${change}`)
  await userEvent.click(getByRole('button', { name: 'Next' }))
  expect(pressed).toEqual(['next'])
})

test('A ride without a level of its own still leads on', async () => {
  const { getByRole, getByText } = await show([], null)
  await expect.element(getByText('Processing is Taking Longer Than Expected')).toBeVisible()
  expect(getByText('Primary Workout Zone').query()).toBeNull()
  await expect.element(getByRole('button', { name: 'Next' })).toBeVisible()
})

test('Members whose workouts are scored see no sprint level, and wait for zones that are missing in the database', async () => {
  const levels = [level(Endurance, 4, 5), level(Sprint, 1, 2)]
  const others = await show(levels, null)
  await expect.poll(others.zones).toEqual([Endurance, Sprint])
  await others.unmount()
  const roles = [MemberRole.WorkoutScoring]
  const scored = await show(levels, null, { roles })
  await expect.poll(scored.zones).toEqual([Endurance])
  await scored.unmount()
  const early = await show(levels, null, { roles, zones: [] })
  await expect.element(early.getByText('Loading')).toBeVisible()
  expect(early.zones()).toEqual([])
})

test('Numbers are formatted for the display language', async () => {
  i18n.activate(Locale.German)
  try {
    const { getByText } = await show([level(Threshold, 4, 4.6)], celebration(4.6, 0.6))
    await expect.element(getByText('(+0,6)')).toBeVisible()
  } finally {
    i18n.activate(Locale.English)
  }
})
