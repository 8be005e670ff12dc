import { roundLevel, type ZoneLevelRow } from '../../../domain/progression/zones'
import { ProgressionId } from '../../../enums/progression'
import { currentTheme } from '../theme/theme'
import { colorPalette, paletteColorForMode } from '../tokens'
import { LevelBar, LevelChart, LevelLine } from './level-chart'

interface WorkoutProgressionsChartProps {
  data: readonly ZoneLevelRow[]
  showWorkoutTarget?: boolean
}

/** A chart of the member's levels after a workout, with the levels that the workout asked for. */
export function WorkoutProgressionsChart({ data, showWorkoutTarget = false }: WorkoutProgressionsChartProps) {
  const { mode } = currentTheme()
  const rows = data
    .filter(({ progressionId }) => progressionId !== ProgressionId.Sprint)
    .map((row) => ({ ...row, name: row.zoneName, level: row.afterWorkoutLevel ?? 0 }))
  return (
    <LevelChart rows={rows} {...workoutLevelsLayout(data)}>
      {({ level, workoutTarget }, band) => (
        <>
          <LevelBar from={band.x(level)} to={band.x(level)} height={band.barHeight} fill={colorPalette.red3} />
          {showWorkoutTarget && workoutTarget > 0 && (
            <LevelLine at={band.x(roundLevel(workoutTarget))} color={paletteColorForMode('grey2', 'grey12', mode)} {...band} />
          )}
        </>
      )}
    </LevelChart>
  )
}

/** Settings that all charts with a workout's level in each training zone share, such as margins. */
export function workoutLevelsLayout(data: readonly ZoneLevelRow[]) {
  const highest = Math.max(0, ...data.flatMap(({ beforeWorkoutLevel, workoutLevel }) => [beforeWorkoutLevel, workoutLevel]))
  // If a bar ends near the chart's right edge, the chart needs room beside it for the number that shows how the level changed.
  const isWide = data.some(({ workoutLevel, beforeWorkoutLevel, delta }) => (workoutLevel >= 8 || beforeWorkoutLevel > 9) && delta > 0)
  return { highest: highest + 1, marginRight: isWide ? 38 : 8, nameSize: 16, levelsAt: 112 }
}
