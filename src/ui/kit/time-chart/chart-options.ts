import type { ReactNode } from 'react'
import { colorPalette } from '../tokens'

/** A time in milliseconds and what was measured then. Null breaks a curve. */
export type ChartPoint = readonly [time: number, value: number | null]

/** What `TimeChart` draws, from back to front: grid, areas and curves in their order, plot lines. */
export interface TimeChartOptions {
  background: string
  /** In pixels: above, right, below and left of the plot. The labels of the axes stand on the left if there's room. */
  margin: readonly [number, number, number, number]
  time: TimeAxis
  /** The first one is everybody's who names none. */
  axes: readonly ValueAxis[]
  series: readonly ChartSeries[]
  /** The colour of a line at the second under the pointer. */
  crosshair?: string
  /** What is known of the second under the pointer. Stands beside it. */
  tooltip?: (time: number) => ReactNode
  /** Hears the time of the second under the pointer, and null when the pointer leaves. */
  onHover?: (time: number | null) => void
  /** Hears the time at the very place. */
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
  /** Without it, the axis has neither labels nor grid. */
  formatLabel?: (value: number) => string
  /** What labels count in, such as the watts of one percent: they stand at round multiples of it. 1 when missing. */
  labelUnit?: number
  /** A colour. */
  grid?: string
  plotLines?: readonly PlotLine[]
}

export interface PlotLine {
  id: string
  value: number
  label: string
  /** In pixels. */
  labelSize: number
}

export interface ChartSeries {
  id: string
  kind: 'line' | 'area'
  /** In order. Points may be added to the end of the same array. */
  points: readonly ChartPoint[]
  /** Areas may go from one at the top to another at the bottom. */
  color: string | readonly [top: string, bottom: string]
  opacity?: number
  /** Of a line, in pixels. */
  width?: number
  isHidden?: boolean
  /** The mean of so many pixels makes one point. When missing, every turn of the line is drawn. */
  groupWidth?: number
  /**
   * In milliseconds. Where a group is longer than this, it shows the lowest and the highest of its means over so long, and not the
   * one mean of it all: a pixel of five hours holds 38 seconds, and bursts of 30 would lose a third of their height.
   */
  burstTime?: number
  axis?: string
}

export enum RideChartAxis {
  Power = 'PowerAxis',
  Elevation = 'ElevationAxis',
}

/** From the top of the planned power to the bottom. */
export const targetColors = ['#19A2EB', '#51BEF1'] as const

/** The power axis without its labels. Riders whose FTP isn't known get one, too. */
export const powerAxis = (ftp: number, labelSize: number, highest = 0): ValueAxis => ({
  id: RideChartAxis.Power,
  min: 0,
  max: Math.max(2 * ftp || 200, highest),
  plotLines: ftp > 0 ? [{ id: 'FtpPlotLine', value: ftp, label: `FTP ${ftp}`, labelSize }] : [],
})

interface RideChartOptions {
  ftp: number
  /** The most that was ridden, in watts. It always fits. */
  maxPower?: number
  duration: number
}

/** The chart of a finished ride, without its curves. */
export const rideChartBaseOptions = ({ ftp, maxPower, duration }: RideChartOptions): TimeChartOptions => ({
  background: colorPalette.grey2,
  margin: [10, 0, 24, 0],
  time: { min: 0, max: duration, formatLabel: (time) => clockText(time, time % 60_000 !== 0) },
  axes: [{ ...powerAxis(ftp, 12, maxPower), formatLabel: String, grid: '#444444' }],
  series: [],
  crosshair: colorPalette.white,
})

/** "01:05", or "01:05:30". */
function clockText(time: number, hasSeconds: boolean): string {
  const seconds = Math.round(time / 1000)
  const parts = [Math.floor(seconds / 3600), Math.floor(seconds / 60) % 60, ...(hasSeconds ? [seconds % 60] : [])]
  return parts.map((part) => String(part).padStart(2, '0')).join(':')
}
