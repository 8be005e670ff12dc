import { ProgressionId } from '../../enums/progression'
import { translate } from '../../members/locale/catalog'
import { roundTo } from '../helpers/numbers'
import { zoneNames } from './messages'
import { trainingZones } from './zone-levels'

/** A bar in the chart of the member's levels, one for each training zone. All numbers have one decimal. */
export interface ZoneLevelRow {
  progressionId: ProgressionId
  zoneName: string
  workoutLevel: number
  beforeWorkoutLevel: number
  afterWorkoutLevel: number
  /** Level that the workout asked for. */
  workoutTarget: number
  delta: number
}

export const orderedTrainingZones = (ids: readonly ProgressionId[], isWithoutSprint = false): ProgressionId[] =>
  trainingZones.filter((zone) => ids.includes(zone) && !(isWithoutSprint && zone === ProgressionId.Sprint))

/**
 * Name of a training zone in the member's language. "" for a workout without a zone; undefined for a zone that this release doesn't know.
 */
export function trainingZoneNames(id: ProgressionId): string | undefined {
  if (id === ProgressionId.Missing) return ''
  return id in zoneNames ? translate(zoneNames[id]) : undefined
}

/** Rounds a level in a training zone to one decimal, as levels are shown and compared. */
export const roundLevel = (level: number): number => roundTo(level, 1)

/** The level that a ride reached in one training zone, as the web service rates it. */
export interface ScoredZone {
  progressionId: ProgressionId
  achievedLevel: number
  targetLevel: number
}

export const achievedLevelOf = (zones: readonly ScoredZone[], zone: ProgressionId): number =>
  zones.find(({ progressionId }) => progressionId === zone)?.achievedLevel ?? 0

// Rows of the chart of levels

export const emptyLevelRows = (ids: readonly ProgressionId[]): ZoneLevelRow[] => ids.map((id) => rowOf(id, {}))

export const levelRowsFromScoring = (result: { zones?: readonly ScoredZone[] | null } | null | undefined): ZoneLevelRow[] =>
  (result?.zones ?? []).map(({ progressionId, achievedLevel, targetLevel }) =>
    rowOf(progressionId, { workoutLevel: achievedLevel, afterWorkoutLevel: achievedLevel, workoutTarget: targetLevel }),
  )

/** Bars for a chart that shows how riding this workout would change the member's levels. No level exceeds 10. */
export function levelRowsFromWorkoutLevels(
  ids: readonly ProgressionId[],
  workoutLevels: readonly { progressionId: ProgressionId; value: number }[],
  memberLevels: readonly { id: ProgressionId; progressionLevel: number }[],
): ZoneLevelRow[] {
  if (workoutLevels.length === 0) return emptyLevelRows(ids)
  return ids.map((zone) => {
    const beforeWorkoutLevel = roundLevel(memberLevels.find(({ id }) => id === zone)?.progressionLevel ?? 0)
    const workoutLevel = roundLevel(workoutLevels.find(({ progressionId }) => progressionId === zone)?.value ?? 0)
    const afterWorkoutLevel = Math.max(Math.min(10, workoutLevel), beforeWorkoutLevel)
    return rowOf(zone, { workoutLevel, beforeWorkoutLevel, afterWorkoutLevel, delta: afterWorkoutLevel - beforeWorkoutLevel })
  })
}

/** Estimate of how a ride will change the member's level in one training zone. */
export interface ProjectedLevel {
  progressionId: ProgressionId
  previousDisplayLevel: number
  displayFinalLevel: number
  workoutTarget?: number | null
  /** Level of the workout itself. */
  keyLevel?: number | null
}

/** Bars for a chart of estimated levels. Without any estimate, each training zone in `ids` gets an empty bar. */
export function levelRowsFromProjections(
  ids: readonly ProgressionId[],
  projections: readonly ProjectedLevel[] | null | undefined,
): ZoneLevelRow[] {
  if (!projections?.length) return emptyLevelRows(ids)
  const rows = projections.map(({ progressionId, previousDisplayLevel, displayFinalLevel, workoutTarget, keyLevel }) => {
    const beforeWorkoutLevel = roundLevel(previousDisplayLevel)
    const afterWorkoutLevel = roundLevel(displayFinalLevel)
    return rowOf(progressionId, {
      workoutLevel: keyLevel ?? 0,
      beforeWorkoutLevel,
      afterWorkoutLevel,
      workoutTarget: workoutTarget ?? 0,
      delta: Math.max(0, afterWorkoutLevel - beforeWorkoutLevel),
    })
  })
  return rows.filter(({ progressionId }) => progressionId !== ProgressionId.Sprint)
}

function rowOf(progressionId: ProgressionId, levels: Partial<Omit<ZoneLevelRow, 'progressionId' | 'zoneName'>>): ZoneLevelRow {
  const { workoutLevel = 0, beforeWorkoutLevel = 0, afterWorkoutLevel = 0, workoutTarget = 0, delta = 0 } = levels
  return {
    progressionId,
    zoneName: trainingZoneNames(progressionId) ?? '',
    workoutLevel: roundLevel(workoutLevel),
    beforeWorkoutLevel: roundLevel(beforeWorkoutLevel),
    afterWorkoutLevel: roundLevel(afterWorkoutLevel),
    workoutTarget: roundLevel(workoutTarget),
    delta: roundLevel(delta),
  }
}
