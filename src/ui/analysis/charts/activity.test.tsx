import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { emptySecond, type RideSecond, TickStatus } from '../../../domain/rides/file/ride-lines'
import { ActivityType } from '../../../enums/activity'
import { chartsAreDrawn, renderScene } from '../../kit/gallery/render-scene'
import { sceneRun, sceneSwim } from '../scene-activities'
import { ActivityAnalysisChart, type ActivityChartModel, activityChartOptions, withoutGaps } from './activity'

/** Texts in the chart's tooltip while the mouse is at `share` of the chart's width, from 0 (left) to 1 (right). */
async function readingsAt(pageViewModel: ActivityChartModel, share: number) {
  const { container } = await renderScene(() => (
    <div style={{ width: 480 }}>
      <ActivityAnalysisChart pageViewModel={pageViewModel} />
    </div>
  ))
  const chart = container.querySelector('main > div > div')!
  await chartsAreDrawn(chart)
  const [, , , left] = activityChartOptions(pageViewModel).margin
  await userEvent.hover(chart, { position: { x: left + (480 - left) * share, y: 60 } })
  const rows = () =>
    [...chart.querySelectorAll('foreignObject b')].map(({ parentElement }) =>
      [...parentElement!.childNodes]
        .map(({ textContent }) => textContent)
        .filter(Boolean)
        .join(' '),
    )
  await expect.poll(() => rows().length).toBeGreaterThan(0)
  return rows()
}

test('The tooltip of a run shows the pace per kilometre, the steps of both feet and the power', async () => {
  const rows = ['Time 00:07:30', 'Pace 4:32 /km', 'Power 287', 'HR 169', 'Cadence 174', 'Distance 1.43 km']
  expect(await readingsAt(sceneRun(), 450 / 2699)).toEqual(rows)
})

test('The tooltip of a swim shows the pace in the unit of the pool, and the strokes', async () => {
  expect((await readingsAt(sceneSwim(), 0.01)).slice(1)).toEqual(['Pace 1:08 /100y', 'HR 148', 'Stroke Rate 32', 'Distance 25 yd'])
})

const facts = { isOutside: true, isMetric: true, swimUnitIsMetric: true }
const seconds = (...readings: [tick: number, reading: Partial<RideSecond>][]) =>
  readings.map(([tick, reading]) => ({ ...emptySecond(tick), ...reading }))
const optionsOf = (type: ActivityType, workoutData: RideSecond[]) => {
  const { axes, series } = activityChartOptions({ ...facts, type, workoutData })
  return { end: axes[0]!.max, curves: Object.fromEntries(series.map(({ id, points }) => [id, points])) }
}

test('The whole heart rate of a slow swimmer fits into the chart', () => {
  expect(optionsOf(ActivityType.Swimming, seconds([0, { speed: 1.3, heartRate: 165 }])).end).toBe(165)
  expect(optionsOf(ActivityType.Running, seconds([0, { speed: 4, heartRate: 165 }])).end).toBeCloseTo(440)
})

test('A swim without any sensor has a curve for its pace, but none for power', () => {
  const { curves } = optionsOf(ActivityType.Swimming, seconds([0, { speed: 1.25 }], [1, { speed: 1 }]))
  expect(curves.Pace).toEqual([
    [0, 125],
    [1000, 100],
  ])
  expect(curves.Power).toBeUndefined()
})

test('Missing seconds interrupt the curves only beside a pause', () => {
  const speed = { speed: 3 }
  const { Pace: pace = [] } = optionsOf(
    ActivityType.Running,
    seconds([0, speed], [3, { ...speed, status: TickStatus.Paused }], [5, speed], [8, speed]),
  ).curves
  expect(pace.map(([time, value]) => [time / 1000, value])).toEqual([
    ...[0, 1, 2, 3, 4, 5].map((second) => [second, [0, 3, 5].includes(second) ? 300 : null]),
    [8, 300],
  ])
})

test('Readings that a watch left out are filled in if it gave others less than 50 seconds before and after', () => {
  const heartRates = (...ticks: [number, number, number]) =>
    withoutGaps(seconds([ticks[0], { heartRate: 120 }], [ticks[1], {}], [ticks[2], { heartRate: 141 }])).map(({ heartRate }) => heartRate)
  expect(heartRates(90, 100, 110)).toEqual([120, 131, 141])
  expect(heartRates(40, 100, 110)).toEqual([120, null, 141])
  expect(heartRates(90, 100, 160)).toEqual([120, null, 141])
})
