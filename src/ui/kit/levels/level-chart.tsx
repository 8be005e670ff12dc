import { keyframes } from '@emotion/react'
import { range } from 'd3-array'
import { scaleBand, scaleLinear } from 'd3-scale'
import { type CSSProperties, type ReactNode, type SVGProps, useState } from 'react'
import { orderedTrainingZones } from '../../../domain/progression/zones'
import type { ProgressionId } from '../../../enums/progression'
import { useElementRect } from '../element-size'
import { kitElement } from '../kit-element'
import { currentTheme } from '../theme/theme'
import { colorPalette, fontFamily, paletteColorForMode } from '../tokens'
import { formatLevel } from './level-texts'

export const chartHeight = 273
/** Width in pixels of the chart's area for zone names and levels, left of the bars. */
const textWidth = 172
const tickColor = colorPalette.grey9

export interface LevelRow {
  progressionId: ProgressionId
  name: string
  /** The level in this training zone, written as a number beside the zone's name. */
  level: number
  /** Makes this row of the chart paler, so that others stand out. */
  isDimmed?: boolean
}

/** The chart's row for one training zone. Positions in it count from level 0 and the upper edge of the bar. */
export interface Band {
  x: (level: number) => number
  barHeight: number
  /** Height of a row of the chart: the bar and the space below it. */
  height: number
}

interface LevelChartProps<Row extends LevelRow> {
  rows: readonly Row[]
  /** The highest level that must fit into the chart. */
  highest: number
  /** Free space at the right edge of the chart, in pixels. */
  marginRight: number
  nameSize: number
  /** Where the numbers of the levels stand, in pixels from the chart's left edge. */
  levelsAt: number
  /** Draws the bar of a row. */
  children: (row: Row, band: Band) => ReactNode
}

/** A chart with a row for each training zone. It draws the zones' names, levels, scale and grid, and `children` draws the bars. */
export function LevelChart<Row extends LevelRow>({ rows, highest, marginRight, nameSize, levelsAt, children }: LevelChartProps<Row>) {
  const [area, setArea] = useState<HTMLElement | null>(null)
  const { width } = useElementRect(area)
  const { mode, locale } = currentTheme()
  const maximum = Math.ceil(Math.max(10, highest))
  const x = scaleLinear([0, maximum], [0, Math.max(0, width - textWidth - marginRight)])
  const zones = orderedTrainingZones(rows.map(({ progressionId }) => progressionId))
  const y = scaleBand(zones, [0, chartHeight - 12])
    .paddingOuter(0.2)
    .paddingInner(0.35)
  const band = { x, barHeight: 0.58 * y.bandwidth(), height: y.bandwidth() }
  const axisTop = chartHeight - band.height
  const text = {
    y: band.barHeight / 2,
    dominantBaseline: 'central',
    fontWeight: 600,
    fill: paletteColorForMode('grey2', 'grey12', mode),
  } as const
  return (
    <Area ref={setArea}>
      {width > 0 && (
        // biome-ignore lint/a11y/noSvgWithoutTitle: screen readers read its texts.
        <svg width="100%" height={chartHeight}>
          <g transform={`translate(${textWidth})`}>
            {range(0, maximum + 1, 2).map((tick) => (
              <g key={tick} transform={`translate(${x(tick)})`}>
                <line y2={axisTop + 3} stroke={paletteColorForMode('grey13', 'grey5', mode)} />
                <text y={axisTop + 9} fontSize={11} textAnchor="middle" dominantBaseline="hanging" fill={tickColor}>
                  {tick}
                </text>
              </g>
            ))}
          </g>
          {zones.map((zone) => {
            const row = rows.find(({ progressionId }) => progressionId === zone)!
            return (
              <g key={zone} data-progression-id={zone} transform={`translate(0 ${y(zone)})`}>
                <Dimmable isDimmed={row.isDimmed}>
                  <text {...text} ref={fitInto(levelsAt - 8)} lengthAdjust="spacingAndGlyphs" fontSize={nameSize}>
                    <title>{row.name}</title>
                    {row.name.length > 15 ? `${row.name.slice(0, 12)}...` : row.name}
                  </text>
                  <text {...text} x={levelsAt} fontSize={18} style={{ fontVariantNumeric: 'tabular-nums' }}>
                    {formatLevel(row.level, locale)}
                  </text>
                </Dimmable>
                <g transform={`translate(${textWidth})`}>{children(row, band)}</g>
              </g>
            )
          })}
        </svg>
      )}
    </Area>
  )
}

/** Squeezes the letters of a long zone name, so that it doesn't overlap the level beside it. */
const fitInto = (width: number) => (name: SVGTextElement | null) => {
  name?.removeAttribute('textLength')
  if (name && name.getComputedTextLength() > width) name.setAttribute('textLength', `${width}`)
}

const Area = kitElement('div')({ height: chartHeight, direction: 'ltr', fontFamily, userSelect: 'none' })

export const Dimmable = kitElement('g')<{ isDimmed?: boolean }>(({ isDimmed }) => ({
  opacity: isDimmed ? 0.5 : 1,
  transition: 'opacity 150ms',
}))

const grow = keyframes({ from: { width: 'var(--first-width)' } })

/** A bar in a chart of levels. When it appears, it grows or shrinks from the width `from` to the width `to`. */
export const LevelBar = ({ from = 0, to, ...props }: SVGProps<SVGRectElement> & { from?: number; to: number }) => (
  <GrowingBar width={to} style={{ '--first-width': `${from}px` } as CSSProperties} {...props} />
)

const GrowingBar = kitElement('rect')({ animation: `${grow} 900ms ease-in-out` })

interface LevelLineProps extends Pick<Band, 'height' | 'barHeight'> {
  at: number
  /** Where the line is when it appears. From there it moves to its place. */
  from?: number
  color: string
}

const move = keyframes({ from: { translate: 'var(--first-place)' } })

/** A vertical line that marks a level in a chart. It reaches as far above the zone's bar as below it. */
export const LevelLine = ({ at, from = at, color, height, barHeight }: LevelLineProps) => (
  <MovingLine
    x={at - 1}
    y={(barHeight - height) / 2}
    width={2}
    height={height}
    fill={color}
    style={{ '--first-place': `${from - at}px` } as CSSProperties}
  />
)

const MovingLine = kitElement('rect')({ animation: `${move} 900ms ease-in-out` })
