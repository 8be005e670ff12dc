import type { ReactNode } from 'react'
import { colorPalette } from '../tokens'

/** A point of a curve: a time in milliseconds and the value measured then. Null interrupts the curve. */
export type ChartPoint = readonly [time: number, value: number | null]

/** What a `TimeChart` shows. It's drawn from back to front: grid, areas and curves in their order, marking lines. */
export interface TimeChartOptions {
  background: string
  /**
   * Pixels above, right of, below and left of the area in which the curves are drawn. The labels of the axes stand on the left if there's
   * room.
   */
  margin: readonly [number, number, number, number]
  time: TimeAxis
  /** The vertical axes of the chart. Curves and areas without an `axis` use the first one. */
  axes: readonly ValueAxis[]
  series: readonly ChartSeries[]
  /** Colour of the vertical line at the pointer's position. */
  crosshair?: string
  /** Returns the content of the tooltip for the second under the pointer. */
  tooltip?: (time: number) => ReactNode
  /** Called with the time of the second under the pointer, or null when the pointer leaves. */
  onHover?: (time: number | null) => void
  /** Called with the exact time at the position that was clicked in the chart. */
  onClick?: (time: number) => void
}

export interface TimeAxis {
  min: number
  max: number
  formatLabel: (time: number) => string
}

export interface ValueAxis {
  id: string
  min: number
  max: number
  /** Returns the text of a label for a value of the axis. Without this function, the axis has no labels. */
  formatLabel?: (value: number) => string
  /** The axis has labels at round multiples of this value, such as the watts of one percent of FTP. Defaults to 1. */
  labelUnit?: number
  /** Colour of the axis's grid lines. Without it, the axis has none. */
  grid?: string
  plotLines?: readonly PlotLine[]
}

export interface PlotLine {
  id: string
  value: number
  label: string
  /** Font size of the line's label in pixels. */
  labelSize: number
}

export interface ChartSeries {
  id: string
  kind: 'line' | 'area'
  /** Points of the curve or area in the order of their times. New ones may be added to the end of the same array. */
  points: readonly ChartPoint[]
  /** Colour of the curve or area. Areas can have a gradient from top to bottom. */
  color: string | readonly [top: string, bottom: string]
  opacity?: number
  /** Width of a line in pixels. */
  width?: number
  isHidden?: boolean
  /**
   * Reduces the curve to one point for each group of this many pixels, at the mean of their values. Without it, every turn of the curve is
   * drawn.
   */
  groupWidth?: number
  /**
   * Milliseconds of the shortest effort that must stay visible in the curve. A group of points that lasts longer shows the lowest and the
   * highest mean over this time, not the mean of all. In a chart of five hours a pixel holds 38 seconds, and bursts of 30 seconds would
   * lose a third of their height.
   */
  burstTime?: number
  axis?: string
}

export enum RideChartAxis {
  Power = 'PowerAxis',
  Elevation = 'ElevationAxis',
}

/** Colours of the area that shows the planned power, from top to bottom. */
export const targetColors = ['#19A2EB', '#51BEF1'] as const

/** A chart's axis for power, without labels. If the rider's FTP isn't known, the axis reaches to at least 200 W. */
export const powerAxis = (ftp: number, labelSize: number, highest = 0): ValueAxis => ({
  id: RideChartAxis.Power,
  min: 0,
  max: Math.max(2 * ftp || 200, highest),
  plotLines: ftp > 0 ? [{ id: 'FtpPlotLine', value: ftp, label: `FTP ${ftp}`, labelSize }] : [],
})

interface RideChartOptions {
  ftp: number
  /** The highest power of the ride in watts. The axis is long enough for it. */
  maxPower?: number
  duration: number
}

/** Options for the chart of a finished ride, without its curves. */
export const rideChartBaseOptions = ({ ftp, maxPower, duration }: RideChartOptions): TimeChartOptions => ({
  background: colorPalette.grey2,
  margin: [10, 0, 24, 0],
  time: { min: 0, max: duration, formatLabel: (time) => clockText(time, time % 60_000 !== 0) },
  axes: [{ ...powerAxis(ftp, 12, maxPower), formatLabel: String, grid: '#444444' }],
  series: [],
  crosshair: colorPalette.white,
})

/** Formats milliseconds as "01:05" or "01:05:30". */
function clockText(time: number, hasSeconds: boolean): string {
  const seconds = Math.round(time / 1000)
  const parts = [Math.floor(seconds / 3600), Math.floor(seconds / 60) % 60, ...(hasSeconds ? [seconds % 60] : [])]
  return parts.map((part) => String(part).padStart(2, '0')).join(':')
}
