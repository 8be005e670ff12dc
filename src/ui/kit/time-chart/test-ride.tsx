import { range } from 'd3-array'
import { type ChartPoint, RideChartAxis, rideChartBaseOptions, type TimeChartOptions, targetColors } from './chart-options'

const minute = 60_000
const points = (valueAt: (second: number) => number | null) => range(0, 3601).map((second): ChartPoint => [second * 1000, valueAt(second)])
const isHard = (second: number) => second % 1200 > 600

const base = rideChartBaseOptions({ ftp: 250, duration: 60 * minute })

/** A sample chart of an outside ride of one hour, for the component gallery and tests. */
export const finishedRide: TimeChartOptions = {
  ...base,
  axes: [...base.axes, { id: RideChartAxis.Elevation, min: 300, max: 700 }],
  series: [
    { id: 'Target', kind: 'area', points: points((second) => (isHard(second) ? 240 : 130)), color: targetColors },
    {
      id: 'Elevation',
      kind: 'area',
      axis: RideChartAxis.Elevation,
      color: '#ffffff',
      opacity: 0.2,
      groupWidth: 1,
      points: points((second) => 450 + 140 * Math.sin(second / 500)),
    },
    {
      id: 'Power',
      kind: 'line',
      color: '#FFFF4D',
      groupWidth: 1,
      points: points((second) => (second > 2000 && second < 2100 ? null : (isHard(second) ? 235 : 140) + 15 * Math.sin(second / 9))),
    },
  ],
  tooltip: (time) => <div style={{ padding: 8 }}>{Math.round(time / minute)} minutes ridden</div>,
}
