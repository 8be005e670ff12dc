// Measures how long the panel with the analysis of a 12-hour ride needs to compute its chart, figures and 200 intervals. Compares that with
// the time for reading the ride's file.
import { range } from 'd3-array'
import { scaleLinear } from 'd3-scale'
import { parseRideData, rideFileText } from '../src/domain/rides/file/ride-file'
import { stretchFigures } from '../src/domain/rides/stretch-figures'
import { rideChartOptions } from '../src/ui/analysis/charts/ride'
import { intervalRows } from '../src/ui/analysis/intervals'
import { insideRide } from '../src/ui/analysis/scene-activities'
import { CurvePath } from '../src/ui/kit/time-chart/curve-path'

/** Maximum time for computing the ride's panel, as a multiple of the time for reading the ride's file. */
const MOST = 1
const ROUNDS = 12
const length = (12 * 3600) / 200

const ride = insideRide(12 * 60)
const [whole] = ride.intervalData
const intervals = range(200).map((at) => ({ ...whole!, name: `Interval ${at + 1}`, start: at * length, end: (at + 1) * length }))
const text = rideFileText({ ...ride, intervalData: [whole!, ...intervals] })

function panelOf({ workoutData, sparseCourseData, intervalData }: ReturnType<typeof parseRideData>) {
  const { time, axes, series } = rideChartOptions({
    workoutData,
    sparseCourseData,
    ftp: 250,
    originalFtp: 250,
    isOutside: false,
    isMetric: true,
  })
  const [{ min, max }] = axes as [(typeof axes)[0]]
  const scales = { x: scaleLinear([time.min, time.max], [0, 480]), y: scaleLinear([min, max], [166, 0]) }
  return {
    curves: series.map((curve) => new CurvePath().draw(curve, scales)),
    figures: stretchFigures(workoutData),
    rows: intervalRows(workoutData, intervalData.slice(1)),
  }
}

const times = range(ROUNDS).map(() => {
  const start = performance.now()
  const data = parseRideData(text)
  const read = performance.now()
  const { rows } = panelOf(data)
  if (rows.length !== 200) throw new Error(`The panel has ${rows.length} intervals instead of 200`)
  return [read - start, performance.now() - read] as const
})

/** Each measurement is repeated, and the fastest round counts, as other programs on this computer can only make a round slower. */
const [file, panel] = ([0, 1] as const).map((which) => Math.min(...times.map((time) => time[which]))) as [number, number]
const share = panel / file
console.log(`The file of 12 hours is read in ${file.toFixed(0)} ms, and its panel reckoned in ${panel.toFixed(0)} ms`)
console.log(`That is ${share.toFixed(2)} of it (at most ${MOST})`)
if (share > MOST) process.exitCode = 1
