import { expect, test } from 'vitest'
import { TickStatus } from './ride-lines'
import { buildJsonPackageModel } from './ride-package'
import { second } from './test-ride'

test('the data for the web service has the extended course and no pauses', () => {
  const course = [0, 60, 60, 120].map((seconds, at) => ({ seconds, ftpPercent: at < 2 ? 55.5 : 90 }))
  const extension = { start: 90, duration: 30, applied: false, undo: false }
  const workoutData = [
    second(0, { speed: 31.26, distance: null, power: 150.6 }),
    second(0, { status: TickStatus.Paused }),
    second(1, { rrIntervals: [812, 800], status: TickStatus.Injected, heartRate: 121.4 }),
  ]
  const tickData = { mostRecentRealTick: null, sparseCourseData: course, extendIntervals: [extension], workoutData }
  const packed = buildJsonPackageModel(230, tickData)
  const point = { Cadence: 90, Distance: 0, HRate: null, Kmh: 30, Watts: 150, TargetData: 150 }
  const points = [
    { ...point, _ticks: 0, Kmh: 31.3, Watts: 151, Time: workoutData[0]!.time },
    { ...point, _ticks: 1, HRate: 121, Time: workoutData[2]!.time, Status: 1, RrIntervals: [812, 800] },
  ]
  expect(packed).toEqual({
    WorkoutFilePoints: [
      { T: 0, V: 128 },
      { T: 60, V: 128 },
      { T: 60, V: 207 },
      { T: 150, V: 207 },
    ],
    ExtendIntervals: [{ Duration: 30, Start: 90 }],
    DataList: points,
    WeightedDataList: points,
  })
})
