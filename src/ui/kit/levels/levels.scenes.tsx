/*
 * Shows the level charts, detail lines and legends in their variants, fed with sample data. One
 * table of levels supplies the charts: it is mapped to rows for `ProgressionsChart` and, in
 * another scene, to zone scores that `levelRowsFromScoring` turns into rows for the chart after a
 * workout. The last scene repeats some parts with long German words inside `Narrow`.
 */
import type { ReactNode } from 'react'
import { levelRowsFromScoring } from '../../../domain/progression/zones'
import { Locale } from '../../../enums/member'
import { ProgressionId } from '../../../enums/progression'
import { Column, Narrow } from '../gallery/layout'
import { currentTheme } from '../theme/theme'
import { ProgressionDetails } from './progression-details'
import { type ProgressionChartDatum, ProgressionsChart, type ProgressionsChartProps } from './progressions-chart'
import { ProgressionsChartLegend } from './progressions-chart-legend'
import { WorkoutProgressionsChart } from './workout-progressions-chart'

/**
 * The rows cover different cases: Tempo rises from 4 to 5, SweetSpot falls from 5 to 4.2, and
 * Threshold stays at 3.1. No level exceeds 10, so the scale keeps its minimum length of ten
 * levels.
 */
const levels: [ProgressionId, initial: number, current: number, projected: number, target?: number][] = [
  [ProgressionId.Endurance, 5.5, 5.5, 6, undefined],
  [ProgressionId.Tempo, 4, 5, 5.6, 5.5],
  [ProgressionId.SweetSpot, 5, 4.2, 4.2, 6],
  [ProgressionId.Threshold, 3.1, 3.1, 4, undefined],
  [ProgressionId.VO2Max, 8.7, 9.4, 10, 9],
  [ProgressionId.Anaerobic, 1, 1, 1, undefined],
  [ProgressionId.Sprint, 2, 2, 2, undefined],
]

const data = levels.map(
  ([progressionId, initialLevel, currentLevel, projectedLevel, workoutTarget]): ProgressionChartDatum => ({
    progressionId,
    initialLevel,
    currentLevel,
    projectedLevel,
    workoutTarget,
    highlighted: false,
    tooltip: { description: 'Where you stand in this zone.' },
  }),
)

/**
 * The chart fits its scale to the measured width. At 440 pixels, 172 go to the texts and 8 to the
 * right margin, which leaves 260, or 26 for each level; with `showDelta` the margin is 42 and 226
 * remain.
 */
const Chart = (props: Partial<ProgressionsChartProps>) => (
  <div style={{ width: 440 }}>
    <ProgressionsChart data={data} {...props} />
  </div>
)

const Charts = ({ children }: { children: ReactNode }) => <div style={{ display: 'flex', flexWrap: 'wrap', gap: 32 }}>{children}</div>

/**
 * The last chart overrides `data` to highlight Tempo, which dims the other zones without any
 * pointing.
 */
export const Levels = () => (
  <Charts>
    <Chart showCurrentLevelLines />
    <Chart hasInitialLevels showDelta />
    <Chart showWorkoutTarget showDelta />
    <Chart hasProjectedLevels data={data.map((row) => ({ ...row, highlighted: row.progressionId === ProgressionId.Tempo }))} />
  </Charts>
)

/**
 * The default in the destructuring turns an undefined target into 0, which stands for no target.
 */
export const WorkoutLevels = () => (
  <Charts>
    <Chart isLoading />
    <div style={{ width: 440 }}>
      <WorkoutProgressionsChart
        showWorkoutTarget
        data={levelRowsFromScoring({
          zones: levels.map(([progressionId, , achievedLevel, , targetLevel = 0]) => ({ progressionId, achievedLevel, targetLevel })),
        })}
      />
    </div>
  </Charts>
)

/**
 * A level of 0 still counts as given, so the Tempo line shows both levels, and its change of 0.02
 * rounds to "±0". Lines with only one level have no arrow.
 */
export const Texts = () => (
  <Column>
    <ProgressionDetails zoneName="Threshold" fromLevel={4.5} toLevel={5.2} delta={0.7} />
    <ProgressionDetails zoneName="Endurance" toLevel={5} />
    <ProgressionDetails zoneName="Tempo" fromLevel={0} toLevel={0.02} delta={0.02} />
    <ProgressionDetails zoneName="Seuil" fromLevel={4.5} mode={currentTheme().mode} locale={Locale.French} />
    <ProgressionsChartLegend showCurrent showProjected showLatest />
    <ProgressionsChartLegend showNewLevel showAdjusted showWorkoutTarget showNewLevelLabel="Level" />
  </Column>
)

export const German = () => (
  <Narrow>
    <div style={{ width: '100%' }}>
      <ProgressionsChart data={data} hasInitialLevels showDelta />
    </div>
    <ProgressionDetails zoneName="Schwellenleistungsbereich" fromLevel={4.5} toLevel={5.2} delta={0.7} />
    <ProgressionsChartLegend keyGap={12} showNewLevel showAdjusted showWorkoutTarget showNewLevelLabel="Leistungsstufe" />
  </Narrow>
)
