import { bisector } from 'd3-array'
import { Duration } from 'luxon'
import { observer } from 'mobx-react-lite'
import { type ReactNode, useMemo } from 'react'
import { formatDuration } from '../../../domain/helpers/dates'
import { clamp } from '../../../domain/helpers/numbers'
import { type RideSecond, TickStatus } from '../../../domain/rides/file/ride-lines'
import { translate } from '../../../members/locale/catalog'
import { kitElement } from '../../kit/kit-element'
import { LoadingSpinner } from '../../kit/spinner'
import { type ChartPoint, type ChartSeries, RideChartAxis, type TimeChartOptions, type ValueAxis } from '../../kit/time-chart/chart-options'
import { TimeChart, usePlot } from '../../kit/time-chart/time-chart'
import { colorPalette } from '../../kit/tokens'
import type { IntervalFocus } from '../interval-focus'
import { messages } from '../messages'

/** Height in pixels of the charts of activities and workouts. */
export const chartHeight = 200
export const chartMargin = [12, 0, 22, 0] as const

interface AnalysisChartProps {
  /** What the chart shows. Pass the same object until the chart has to be drawn again. */
  options: TimeChartOptions
  focus: IntervalFocus
}

/** A chart of an activity's data. Highlights the interval picked in the table of intervals, and reports the second under the pointer. */
export function AnalysisChart({ options, focus }: AnalysisChartProps) {
  const withFocus = useMemo(
    () => ({
      ...options,
      onHover: (time: number | null) => focus.updateHoverTick(time && time / 1000),
      onClick: () => focus.setSelectedInterval(null, null),
    }),
    [options, focus],
  )
  return (
    <TimeChart options={withFocus} height={chartHeight}>
      <Shading focus={focus} />
    </TimeChart>
  )
}

/** Minimum width in pixels of a highlighted interval in the chart: half a minute of a long ride would be narrower than one pixel. */
const leastBright = 4

/**
 * Highlights an interval by darkening the rest of the chart: the picked interval, or else the one under the pointer. If there are both, the
 * latter is brightened.
 */
const Shading = observer(function Shading({ focus }: { focus: IntervalFocus }) {
  const { x, width, height } = usePlot()
  const spanOf = (start: number | null, end: number | null) => {
    if (start === null || end === null) return null
    const from = x(start * 1000)
    const to = x(end * 1000)
    const spare = Math.max(0, leastBright - (to - from)) / 2
    return [from - spare, to + spare].map((edge) => clamp(edge, 0, width)) as [number, number]
  }
  const picked = spanOf(focus.startTick, focus.endTick)
  const hovered = spanOf(focus.intervalHoverStartTick, focus.intervalHoverEndTick)
  const [from, to] = picked ?? hovered ?? [0, width]
  const place = (start: number, end: number) => ({ x: `${start}px`, width: `${end - start}px` }) as object
  return (
    <>
      {[place(0, from), place(to, width)].map((style, side) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: there are always two shades.
        <Shade key={side} height={height} fill="rgba(0,0,0,0.2)" isMoving={Boolean(picked ?? hovered)} style={style} />
      ))}
      {picked && hovered && <Shade height={height} fill="rgba(255,255,255,0.2)" isMoving style={place(...hovered)} />}
    </>
  )
})

const Shade = kitElement('rect')<{ isMoving: boolean }>({ pointerEvents: 'none' }, ({ isMoving }) => ({
  transition: isMoving ? 'x 200ms, width 200ms' : 'none',
}))

// Curves of recorded data

const byTick = bisector<RideSecond, number>(({ ticks }) => ticks)

/**
 * Index of the entry for a second in an activity's data, or -1. A pause adds more entries for the same second, so the one recorded while
 * riding is preferred.
 */
export function indexAt(seconds: readonly RideSecond[], tick: number): number {
  const first = byTick.left(seconds, tick)
  if (seconds[first]?.ticks !== tick) return -1
  const ridden = seconds.slice(first, byTick.right(seconds, tick)).findLastIndex(({ status }) => status !== TickStatus.Paused)
  return first + Math.max(0, ridden)
}

/**
 * Points of the curve for one kind of reading, such as power. Where seconds weren't recorded, the curve has a gap if `isBroken` returns
 * true.
 */
export function curveOf(
  seconds: readonly RideSecond[],
  readingOf: (second: RideSecond) => number | null,
  isBroken: (before: RideSecond, after: RideSecond) => boolean = () => true,
): ChartPoint[] {
  const points: ChartPoint[] = []
  let before: RideSecond | undefined
  for (const second of seconds) {
    const { ticks, status } = second
    if (before && ticks > before.ticks + 1 && isBroken(before, second)) {
      for (let missing = before.ticks + 1; missing < ticks; missing++) points.push([missing * 1000, null])
    }
    if (status !== TickStatus.Paused || ticks !== before?.ticks) points.push([ticks * 1000, readingOf(second)])
    before = second
  }
  return points
}

export const highest = (points: readonly ChartPoint[]) => points.reduce((most, [, value]) => Math.max(most, value ?? 0), 0)

/**
 * An activity's elevation as an area, on an axis from the lowest to the highest point. Altitudes of 0 don't count as the lowest point, as
 * devices without a barometer write them.
 */
export function elevationCurve(points: readonly ChartPoint[]): { axis: ValueAxis; series: ChartSeries } {
  const min = points.reduce(
    (least, [, altitude]) => (altitude && altitude > 0 ? Math.min(least, altitude) : least),
    Number.POSITIVE_INFINITY,
  )
  const isKnown = Number.isFinite(min)
  const axis = { id: RideChartAxis.Elevation, min: isKnown ? min : 0, max: isKnown ? highest(points) : 1 }
  const look = { kind: 'area', color: colorPalette.white, opacity: 0.2, groupWidth: 1 } as const
  return { axis, series: { id: 'Elevation', axis: axis.id, points, ...look } }
}

/** Line style of the curves in a chart. Thinner lines hardly show on the blue area of the target power. */
export const curveLook = { kind: 'line', width: 1.5, groupWidth: 1 } as const
export const curveColors = { heartRate: '#DA291C', cadence: '#E0E0E0', power: '#FFFF4D', targetPower: '#00FF00', pace: '#26E3D2' } as const

// Tooltip beside the pointer

type Row = readonly [label: string, value: ReactNode]

/** A chart's tooltip with the time and the readings of the second under the pointer. */
export const Readings = ({ time, rows }: { time: number; rows: readonly Row[] }) => (
  <Rows>
    {[[messages.time, formatDuration(Duration.fromMillis(time))] as const, ...rows].map(([label, value]) => (
      <div key={label}>
        {translate(label)}
        <Connector />
        <b>{value}</b>
      </div>
    ))}
  </Rows>
)

const Rows = kitElement('div')({
  minWidth: 130,
  padding: '6px 10px',
  lineHeight: '17px',
  fontVariantNumeric: 'tabular-nums',
  whiteSpace: 'nowrap',
  '& > div': { display: 'flex', alignItems: 'baseline' },
})
const Connector = kitElement('span')({ flex: 1, minWidth: 16, marginInline: 6, borderBottom: `1px dotted ${colorPalette.grey9}` })

// Placeholder while data is loading

export const ChartPlaceholder = () => (
  <Placeholder>
    <LoadingSpinner />
  </Placeholder>
)

const Placeholder = kitElement('div')({ display: 'grid', placeItems: 'center', height: chartHeight, background: colorPalette.grey2 })
