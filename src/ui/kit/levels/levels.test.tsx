/*
 * Checks what the charts and detail lines really draw: bar positions, texts, dimming and tooltips.
 * `show` renders a chart at a width where one level takes ten pixels, so a level of 4.2 is
 * expected as 42. Its helpers look up a zone's row by `data-progression-id` at each call, so after
 * `rerender` they read the new drawing.
 */
import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { levelRowsFromScoring } from '../../../domain/progression/zones'
import { Locale } from '../../../enums/member'
import { ProgressionId } from '../../../enums/progression'
import { renderScene } from '../gallery/render-scene'
import { ProgressionDetails } from './progression-details'
import { type ProgressionChartDatum, ProgressionsChart, type ProgressionsChartProps } from './progressions-chart'
import { WorkoutProgressionsChart } from './workout-progressions-chart'

const { Tempo, Threshold, Endurance, Sprint } = ProgressionId

const datum = (progressionId: ProgressionId, initialLevel: number, currentLevel: number, more: Partial<ProgressionChartDatum> = {}) => ({
  progressionId,
  initialLevel,
  currentLevel,
  projectedLevel: 0,
  highlighted: false,
  ...more,
})

/** Renders the chart at a width at which each level is ten pixels long. */
const show = async (data: ProgressionChartDatum[], props: Partial<ProgressionsChartProps> = {}) => {
  // The width adds up the chart's own parts: 172 for names and levels, 100 for ten levels, and the
  // right margin, 42 with change numbers or 8 without. Ten pixels per level hold only while no
  // level exceeds 10, because a longer scale is squeezed into the same 100.
  const at = (shown: ProgressionChartDatum[]) => (
    <div style={{ width: 172 + 100 + (props.showDelta ? 42 : 8) }}>
      <ProgressionsChart data={shown} {...props} />
    </div>
  )
  const screen = await renderScene(() => at(data))
  // The chart measures the available room before it draws, so the test waits for the drawing.
  const drawn = () => expect.poll(() => screen.container.querySelector('svg')).not.toBeNull()
  await drawn()
  const zone = (id: ProgressionId) => screen.container.querySelector(`[data-progression-id="${id}"]`)!
  return {
    screen,
    rerender: async (shown: ProgressionChartDatum[]) => {
      await screen.rerender(at(shown))
      await drawn()
    },
    // The text of a zone's name starts with a `<title>` element, so the visible words are the last
    // child.
    texts: (id: ProgressionId) => [...zone(id).querySelectorAll('text')].map((text) => text.lastChild?.textContent),
    /** Left and right end, in pixels, of each bar in the chart's row for a training zone. */
    spans: (id: ProgressionId) =>
      [...zone(id).querySelectorAll('rect')].map(({ x, width }) => [x, width].map(({ baseVal }) => Math.round(baseVal.value))),
    zone,
  }
}

test('An increase covers the end of its bar, a loss lengthens the bar, and no change has no number', async () => {
  const data = [datum(Tempo, 4, 5), datum(Threshold, 5, 4.2), datum(Endurance, 3, 3.04), datum(Sprint, 0, 2)]
  const { texts, spans } = await show(data, { hasInitialLevels: true, showDelta: true })
  // Each pair is a start and a width. The red bar runs from 0 to level 5, and the grey change of
  // one level starts at 40 and covers its last ten pixels.
  expect({ texts: texts(Tempo), spans: spans(Tempo) }).toEqual({
    texts: ['Tempo', '5.0', '+1'],
    spans: [
      [0, 50],
      [40, 10],
    ],
  })
  // Here the red bar ends at the current level, 4.2, and the grey part goes on from 42 for 8
  // pixels, up to the old level of 5.
  expect({ texts: texts(Threshold), spans: spans(Threshold) }).toEqual({
    texts: ['Threshold', '4.2', '-0.8'],
    spans: [
      [0, 42],
      [42, 8],
    ],
  })
  // Endurance's change of 0.04 rounds to 0. Sprint's initial level of 0 means that there was none
  // before, so its 2 isn't counted as a gain.
  expect([texts(Endurance), texts(Sprint)]).toEqual([
    ['Endurance', '3.0'],
    ['Sprint', '2.0'],
  ])
})

test('Targets are marked in place of the current levels, and new levels are drawn at once', async () => {
  const { spans, rerender, texts } = await show([datum(Tempo, 5, 5, { workoutTarget: 6 })], {
    showWorkoutTarget: true,
    showCurrentLevelLines: true,
  })
  // The target of 6 lies at 60, and its line, two pixels wide, starts one pixel before that. There
  // is no line for the current level, since targets take its place.
  expect(spans(Tempo)).toEqual([
    [0, 50],
    [59, 2],
  ])
  // The spans come from the `width` attribute, which has its final value at once, while the CSS
  // animation is still running. Without a `workoutTarget` the line goes away too.
  await rerender([datum(Tempo, 5, 7)])
  expect({ spans: spans(Tempo), texts: texts(Tempo) }).toEqual({ spans: [[0, 70]], texts: ['Tempo', '7.0'] })
})

test('A level beyond ten lengthens the scale', async () => {
  const { screen } = await show([datum(Tempo, 0, 12.3)])
  const ticks = [...screen.container.querySelectorAll('svg > g:first-of-type text')].map((tick) => tick.textContent)
  // The scale ends at 13, the next whole number above 12.3, but ticks come at every second level,
  // so 12 is the last.
  expect(ticks).toEqual(['0', '2', '4', '6', '8', '10', '12'])
})

test('Pointing at a bar explains it and dims the other zones', async () => {
  const data = [datum(Tempo, 4, 5, { tooltip: { description: 'Steady work' } }), datum(Threshold, 3, 3)]
  const { screen, zone } = await show(data)
  await userEvent.hover(zone(Tempo).querySelector('rect')!)
  await expect.element(screen.getByText('Steady work')).toBeVisible()
  // The opacity changes over 150 milliseconds, so it is polled until it settles.
  await expect.poll(() => [Tempo, Threshold].map((id) => getComputedStyle(zone(id).querySelector('g')!).opacity)).toEqual(['1', '0.5'])
  await userEvent.unhover(zone(Tempo).querySelector('rect')!)
  await expect.element(screen.getByText('Steady work')).not.toBeInTheDocument()
})

test('The chart of levels after a workout leaves out sprints, and has a target only where there is one', async () => {
  const zones = [Tempo, Sprint, Endurance].map((progressionId) => ({
    progressionId,
    achievedLevel: 9.5,
    targetLevel: progressionId === Tempo ? 5 : 0,
  }))
  const screen = await renderScene(() => <WorkoutProgressionsChart data={levelRowsFromScoring({ zones })} showWorkoutTarget />)
  const drawn = () =>
    [...screen.container.querySelectorAll('[data-progression-id]')].map((zone) => [
      zone.querySelector('text')?.lastChild?.textContent,
      zone.querySelectorAll('rect').length,
    ])
  // The rows appear in the order of the zones, not that of the input. Tempo's second rectangle is
  // its target line; Endurance has a target of 0 and only its bar.
  await expect.poll(drawn).toEqual([
    ['Endurance', 1],
    ['Tempo', 2],
  ])
})

// The arrow is an icon without text, so "4.5" and "5.2" run together. A level of 0 is written out,
// and French uses a decimal comma.
test.each([
  [{ fromLevel: 4.5, toLevel: 5.2, delta: 0.7 }, 'Threshold 4.55.2  (+0.7)'],
  [{ toLevel: 5 }, 'Threshold 5.0 '],
  [{ fromLevel: 0, toLevel: 0, locale: Locale.French }, 'Threshold 0,00,0 '],
])('The details of %o have the right text', async (levels, text) => {
  const { container } = await renderScene(() => <ProgressionDetails zoneName="Threshold" {...levels} />)
  expect(container.textContent?.replaceAll('\u00a0', ' ')).toBe(text)
})
