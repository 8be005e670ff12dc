import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { emptySecond, TickStatus } from '../../domain/rides/file/ride-lines'
import { renderScene } from '../kit/gallery/render-scene'
import { LapsTable, RideIntervalsTable, RunIntervalsTable } from './intervals'
import { importedInterval, SceneFocus, sceneRun, sceneSwim } from './scene-activities'

const cells = (container: Element, row: number) =>
  [...container.querySelectorAll(`tbody tr:nth-child(${row}) td`)].map((cell) => cell.textContent)

test('An interval of a ride is highlighted while it is pointed at and once it is picked; a second click ends it', async () => {
  const isAtLight = (tick: number) => tick >= 700 && tick < 720
  const workoutData = Array.from({ length: 1201 }, (_, tick) => ({
    ...emptySecond(tick),
    ...(isAtLight(tick) ? { power: 0, cadence: 0, speed: 0 } : { power: 200, cadence: 90, speed: 9 }),
    status: tick === 715 ? TickStatus.Paused : TickStatus.None,
  }))
  const figures = { normalizedPower: 210.4, averagePower: 199.6, averageHeartRate: 0, averageCadence: 90 }
  const interval = (name: string, start: number, end: number) => ({ ...importedInterval(name, start, end), ...figures })
  const intervals = [interval('Workout', 0, 1200), interval('Warmup', 0, 600), interval('Threshold', 600, 900)]
  const focus = Object.assign(new SceneFocus(), { workoutData, intervals })
  const { container, getByRole } = await renderScene(() => <RideIntervalsTable pageViewModel={focus} />)
  expect(cells(container, 1)[0]).toBe('Warmup')
  expect(cells(container, 2)).toEqual(['Threshold', '0:04:40', '210', '200', '---', '90', '0:10:00', '0:15:00'])

  const threshold = getByRole('row', { name: /Threshold/ })
  const shown = () => [focus.intervalHoverStartTick, focus.intervalHoverEndTick, focus.startTick, focus.endTick]
  await threshold.hover()
  expect(shown()).toEqual([600, 900, null, null])
  await threshold.click()
  expect(shown()).toEqual([null, null, 600, 900])
  await expect.element(threshold).toHaveAttribute('aria-selected', 'true')
  await threshold.click()
  expect(shown().slice(2)).toEqual([null, null])
  await getByRole('row', { name: /Warmup/ }).hover()
  await userEvent.unhover(getByRole('grid'))
  expect(shown()).toEqual([null, null, null, null])
})

test('A ride with a single interval shows that interval', async () => {
  const focus = Object.assign(new SceneFocus(), { workoutData: [], intervals: [importedInterval('Workout', 0, 60)] })
  const { container } = await renderScene(() => <RideIntervalsTable pageViewModel={focus} />)
  expect(cells(container, 1)[0]).toBe('Workout')
})

test('A run shows pace, distance and the steps of both feet, and its power if there is any', async () => {
  const run = sceneRun()
  const { container, rerender } = await renderScene(() => <RunIntervalsTable pageViewModel={run} />)
  expect(cells(container, 2)).toEqual(['Interval 2', '0:05:00', '289', '4:30 /km', '170', '174', '1.11 km', '0:05:00', '0:10:00'])
  const workoutData = run.workoutData.map((second) => ({ ...second, power: null }))
  await rerender(<RunIntervalsTable pageViewModel={Object.assign(sceneRun(), { workoutData, isMetric: false })} />)
  expect(cells(container, 2).slice(0, 3)).toEqual(['Interval 2', '0:05:00', '7:15 /mi'])
})

test('The longest of 23 laps comes first, in the unit of the pool', async () => {
  const { container, getByRole } = await renderScene(() => <LapsTable pageViewModel={sceneSwim()} />)
  expect(cells(container, 10)[0]).toBe('Lap 10')
  await getByRole('button', { name: 'Distance' }).click()
  await getByRole('button', { name: 'Distance' }).click()
  expect(cells(container, 1).slice(0, 4)).toEqual(['Lap 23', '0:02:39', '200 yd', '1:20 /100y'])
})
