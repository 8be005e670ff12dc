/*
 * Checks the helpers behind the chart of zone levels: the order and names of zones, and the rows
 * built from workout levels, projections or scoring. The builders all return rows of one shape, so
 * expected values come from `row`, which sets every number to 0 unless a case overrides it.
 * Several inputs are chosen to hit a limit or a rounding step.
 */
import { expect, test } from 'vitest'
import { ProgressionId } from '../../enums/progression'
import { zoneLevelOf } from './zone-levels'
import {
  emptyLevelRows,
  levelRowsFromProjections,
  levelRowsFromScoring,
  levelRowsFromWorkoutLevels,
  orderedTrainingZones,
  trainingZoneNames,
  type ZoneLevelRow,
} from './zones'

const { Endurance, Missing, Sprint, SweetSpot } = ProgressionId

const row = (progressionId: ProgressionId, zoneName: string, levels: Partial<ZoneLevelRow> = {}): ZoneLevelRow => ({
  progressionId,
  zoneName,
  workoutLevel: 0,
  beforeWorkoutLevel: 0,
  afterWorkoutLevel: 0,
  workoutTarget: 0,
  delta: 0,
  ...levels,
})

test('zones are sorted by intensity and have names', () => {
  const zones = [Sprint, SweetSpot, Missing, Endurance]
  // The given ids only select zones; the order comes from `trainingZones`, which lacks Missing.
  expect([orderedTrainingZones(zones), orderedTrainingZones(zones, true)]).toEqual([
    [Endurance, SweetSpot, Sprint],
    [Endurance, SweetSpot],
  ])
  expect([SweetSpot, Missing, 12 as ProgressionId].map(trainingZoneNames)).toEqual(['Sweet Spot', '', undefined])
  // A null column and a zone without a column, such as Sprint, both count as 0.
  expect([SweetSpot, Endurance, Sprint].map((zone) => zoneLevelOf({ sweetSpot: 4.2, endurance: null }, zone))).toEqual([4.2, 0, 0])
})

test('levels after a workout are at most 10 and never lower than before', () => {
  const workoutLevels = [
    { progressionId: Endurance, value: 10.4 },
    { progressionId: SweetSpot, value: 3.04996 },
  ]
  const memberLevels = [
    { id: Endurance, progressionLevel: 6 },
    { id: SweetSpot, progressionLevel: 4.25 },
  ]
  // 10.4 is capped at 10 only for the level afterwards, so delta is 10 - 6 = 4. In Sweet Spot the
  // workout's 3.1 is below the member's 4.3, which therefore stays.
  expect(levelRowsFromWorkoutLevels([Endurance, SweetSpot], workoutLevels, memberLevels)).toEqual([
    row(Endurance, 'Endurance', { workoutLevel: 10.4, beforeWorkoutLevel: 6, afterWorkoutLevel: 10, delta: 4 }),
    row(SweetSpot, 'Sweet Spot', { workoutLevel: 3.1, beforeWorkoutLevel: 4.3, afterWorkoutLevel: 4.3 }),
  ])
  // Without workout levels even the member's 6 is left out, and the bar is empty.
  expect(levelRowsFromWorkoutLevels([Endurance], [], memberLevels)).toEqual(emptyLevelRows([Endurance]))
})

test('the rows of the chart show what a ride changes and what it achieved', () => {
  const projections = [
    { progressionId: SweetSpot, previousDisplayLevel: 4.1, displayFinalLevel: 5.3, workoutTarget: 6, keyLevel: 5.5 },
    { progressionId: Endurance, previousDisplayLevel: 4, displayFinalLevel: 3 },
    { progressionId: Sprint, previousDisplayLevel: 1, displayFinalLevel: 2 },
  ]
  // The ids matter only when there are no projections. Endurance falls from 4 to 3, yet its delta
  // stops at 0.
  expect(levelRowsFromProjections([Sprint], projections)).toEqual([
    row(SweetSpot, 'Sweet Spot', { workoutLevel: 5.5, beforeWorkoutLevel: 4.1, afterWorkoutLevel: 5.3, workoutTarget: 6, delta: 1.2 }),
    row(Endurance, 'Endurance', { beforeWorkoutLevel: 4, afterWorkoutLevel: 3 }),
  ])
  expect(levelRowsFromProjections([Endurance], null)).toEqual([row(Endurance, 'Endurance')])
  expect(levelRowsFromScoring({ zones: [{ progressionId: SweetSpot, achievedLevel: 4.449996, targetLevel: 5 }] })).toEqual([
    row(SweetSpot, 'Sweet Spot', { workoutLevel: 4.5, afterWorkoutLevel: 4.5, workoutTarget: 5 }),
  ])
  expect(levelRowsFromScoring(null)).toEqual([])
})
