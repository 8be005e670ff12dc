/*
 * Renders the levels chart in a browser and checks the bars it draws and the text of its tooltip.
 * Each test goes through `showChart`, which waits for the first bars and returns helpers that look
 * up elements by training zone.
 */
import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import type { ZoneLevelRow } from '../../domain/progression/zones'
import { ProgressionId } from '../../enums/progression'
import { renderScene } from '../kit/gallery/render-scene'
import { ProgressionLevelsChart } from './levels-chart'

/**
 * The workout is 0.7 above the member's 4.5. A target of 0 means that no target line is drawn.
 */
const threshold: ZoneLevelRow = {
  progressionId: ProgressionId.Threshold,
  zoneName: 'Threshold',
  beforeWorkoutLevel: 4.5,
  workoutLevel: 5.2,
  afterWorkoutLevel: 5.2,
  workoutTarget: 0,
  delta: 0.7,
}
/**
 * A level of 0 appears as dashes, and a delta of 0 drops the line with the expected increase.
 */
const tempo = { ...threshold, progressionId: ProgressionId.Tempo, zoneName: 'Tempo', workoutLevel: 0, delta: 0 }

async function showChart(props: Partial<Parameters<typeof ProgressionLevelsChart>[0]> = {}) {
  const { container } = await renderScene(() => <ProgressionLevelsChart data={[threshold, tempo]} {...props} />)
  const bars = (zone: ProgressionId) => [...container.querySelectorAll(`[data-progression-id="${zone}"] rect`)]
  await expect.poll(() => bars(ProgressionId.Threshold).length).toBeGreaterThan(0)
  const tooltipOf = async (zone: ProgressionId) => {
    // The first rect is the member's own bar, or the workout's bar where own levels are left out.
    await userEvent.hover(bars(zone)[0]!, { position: { x: 2, y: 1 } })
    // Searches the whole document, not just the chart's container, for the tooltip.
    await expect.poll(() => document.querySelectorAll('p b').length).toBeGreaterThan(0)
    return [...document.querySelectorAll('p:has(b)')].map(({ textContent }) => textContent)
  }
  return { bars, tooltipOf }
}

test('The levels of a workout are shown over those of the member, with the expected increase', async () => {
  const { tooltipOf } = await showChart()
  expect(await tooltipOf(ProgressionId.Threshold)).toEqual(['Current Rider Level:4.5', 'Workout Target:5.2', 'Expected Increase:+0.7'])
})

test('A zone that a workout does not train has no level', async () => {
  const { tooltipOf } = await showChart()
  expect(await tooltipOf(ProgressionId.Tempo)).toEqual(['Current Rider Level:4.5', 'Workout Target:– –'])
})

test('A ride shows what was achieved of its target, and to some members nothing else', async () => {
  const data = [{ ...threshold, workoutTarget: 6 }]
  const ride = await showChart({ data, isRide: true, showWorkoutTarget: true, hasWorkoutScoringRole: true })
  // One rect for the workout's bar and one for the target line, with none for the member's own
  // level.
  expect(ride.bars(ProgressionId.Threshold)).toHaveLength(2)
  expect(await ride.tooltipOf(ProgressionId.Threshold)).toEqual(['Workout Target:6.0', 'Completed Work:5.2'])
})
