import type { ReactNode } from 'react'
import { roundLevel } from '../../../domain/progression/zones'
import type { ProgressionId } from '../../../enums/progression'
import { Skeleton } from '../feedback/skeleton'
import { kitElement } from '../kit-element'
import { Paragraph } from '../text'
import { currentTheme } from '../theme/theme'
import { colorPalette, paletteColorForMode } from '../tokens'
import { type Band, chartHeight, Dimmable, LevelBar, LevelChart, LevelLine } from './level-chart'
import { formatLevelChange } from './level-texts'
import { useZoneTooltip, ZoneTooltip } from './zone-tooltip'

export interface ProgressionChartDatum {
  progressionId: ProgressionId
  /** The member's level in this training zone before the workout, or 0 for none. */
  initialLevel: number
  currentLevel: number
  /** The level that the member may reach in this training zone, or 0 for none. */
  projectedLevel: number
  workoutTarget?: number
  /** Highlights this training zone in the chart and dims the others. */
  highlighted: boolean
  tooltip?: {
    /** The change of the level that the tooltip shows, if it isn't the difference between the old and the new level. */
    delta?: number
    description?: ReactNode
  }
}

interface Layers {
  /** Adds to each zone's bar a dashed part, up to the level that the member may reach. */
  hasProjectedLevels?: boolean
  /** Draws the change of each level in grey, from the earlier level to the current one. */
  hasInitialLevels?: boolean
  /** Writes the change of each level as a number beside its bar. */
  showDelta?: boolean
  showCurrentLevelLines?: boolean
  /**
   * Marks the levels that the workout asks for, in place of the member's current ones, and shows in grey by how much a level has fallen.
   */
  showWorkoutTarget?: boolean
}

export interface ProgressionsChartProps extends Layers {
  data: readonly ProgressionChartDatum[]
  isLoading?: boolean
}

/** A chart of the member's level in each training zone. */
export function ProgressionsChart({ data, isLoading = false, ...layers }: ProgressionsChartProps) {
  const { getProgressionName } = currentTheme()
  const tooltip = useZoneTooltip()
  if (isLoading) return <Loading />
  const isHighlighted = (datum: ProgressionChartDatum) =>
    tooltip.zone === undefined ? datum.highlighted : datum.progressionId === tooltip.zone
  const rows = data.map((datum) => ({
    progressionId: datum.progressionId,
    name: getProgressionName(datum.progressionId),
    level: datum.currentLevel,
    isDimmed: data.some(isHighlighted) && !isHighlighted(datum),
    datum,
  }))
  const open = data.find(({ progressionId }) => progressionId === tooltip.zone)
  return (
    <>
      <LevelChart
        rows={rows}
        highest={Math.max(
          ...data.flatMap(({ initialLevel, currentLevel, projectedLevel }) => [initialLevel, currentLevel, projectedLevel]),
        )}
        marginRight={layers.showDelta ? 42 : 8}
        nameSize={14}
        levelsAt={102}
      >
        {({ datum, isDimmed }, band) => (
          <ZoneLevels
            {...datum}
            {...layers}
            band={band}
            isDimmed={isDimmed}
            handlers={datum.tooltip && tooltip.handlersOf(datum.progressionId)}
          />
        )}
      </LevelChart>
      {open?.tooltip && (
        <ZoneTooltip position={tooltip.position} zoneName={getProgressionName(open.progressionId)} placement="bottom-start">
          <Paragraph level="small">{open.tooltip.description}</Paragraph>
        </ZoneTooltip>
      )}
    </>
  )
}

interface ZoneLevelsProps extends ProgressionChartDatum, Layers {
  band: Band
  isDimmed: boolean
  handlers?: object
}

function ZoneLevels({
  band,
  isDimmed,
  handlers,
  initialLevel,
  currentLevel,
  projectedLevel,
  workoutTarget,
  tooltip,
  ...layers
}: ZoneLevelsProps) {
  const { mode, locale } = currentTheme()
  const { x, barHeight: height } = band
  const change = roundLevel(currentLevel - initialLevel)
  const hasChangeSpan = layers.hasInitialLevels || (layers.showWorkoutTarget && currentLevel < initialLevel)
  const changeColor = paletteColorForMode('grey11', 'grey6', mode)
  const lineColor = paletteColorForMode('grey2', 'grey12', mode)
  const changeStart = x(change > 0 ? initialLevel : currentLevel)
  const changeWidth = x(Math.abs(change))

  const shownChange = tooltip?.delta || (currentLevel && initialLevel && change)
  const isIncrease = roundLevel(tooltip?.delta || change) > 0
  const isBesideSpan = layers.hasInitialLevels || (layers.showWorkoutTarget && !isIncrease)
  const barEnd = isBesideSpan ? Math.max(x(currentLevel), hasChangeSpan ? changeStart + changeWidth : 0) : x(currentLevel)
  return (
    <>
      <Dimmable isDimmed={isDimmed}>
        {layers.hasProjectedLevels && <Projection from={x(currentLevel)} to={x(projectedLevel)} height={height} />}
        <LevelBar from={x(initialLevel)} to={x(currentLevel)} height={height} fill={colorPalette.red3} {...handlers} />
        {hasChangeSpan && (
          <rect
            x={changeStart}
            width={changeWidth}
            height={height}
            fill={changeColor}
            stroke={changeColor}
            strokeWidth={0.9}
            {...handlers}
          />
        )}
      </Dimmable>
      {layers.showDelta && Boolean(shownChange) && (
        <text
          x={barEnd + 10}
          y={height / 2}
          dominantBaseline="central"
          fontSize={14}
          fontWeight="bold"
          fill={isIncrease ? paletteColorForMode('green1', 'green3', mode) : paletteColorForMode('grey7', 'grey10', mode)}
          style={{ fontVariantNumeric: 'tabular-nums' }}
        >
          {formatLevelChange(shownChange, locale)}
        </text>
      )}
      {layers.showCurrentLevelLines && !layers.showWorkoutTarget && (
        <LevelLine at={x(currentLevel)} from={x(initialLevel)} color={lineColor} {...band} />
      )}
      {layers.showWorkoutTarget && workoutTarget !== undefined && <LevelLine at={x(workoutTarget)} color={lineColor} {...band} />}
    </>
  )
}

function Projection({ from, to, height }: { from: number; to: number; height: number }) {
  const { mode } = currentTheme()
  const width = Math.max(0, to - from)
  return (
    <>
      <rect x={from} width={width} height={height} fill={paletteColorForMode('grey15', 'grey4', mode)} />
      <rect
        x={from + 2}
        width={Math.max(0, width - 2)}
        height={height}
        fill="none"
        stroke={paletteColorForMode('grey10', 'grey7', mode)}
        strokeDasharray="4 4"
      />
    </>
  )
}

const Loading = () => (
  <LoadingRows>
    {['a', 'b', 'c', 'd', 'e', 'f', 'g'].map((row) => (
      <LoadingRow key={row}>
        <Skeleton inline width={73} height={24.5} />
        <Skeleton inline width={25} height={24.5} />
        <Skeleton height={24.5} />
      </LoadingRow>
    ))}
  </LoadingRows>
)

const LoadingRows = kitElement('div')({ display: 'flex', flexDirection: 'column', gap: 12.5, height: chartHeight })
const LoadingRow = kitElement('div')({ display: 'grid', gridTemplateColumns: '102px 68px 1fr' })
