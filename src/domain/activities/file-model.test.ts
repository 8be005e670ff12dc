import { expect, test, vi } from 'vitest'
import { TestClock } from '../../core/clock'
import { ActivityType } from '../../enums/activity'
import { second } from '../rides/file/test-ride'
import { ActivityFileModelService } from './file-model'

const readings = { cadence: 30, heartRate: 120, speed: 3, distance: 0.8, latitude: null, longitude: null, watts: null, status: null }
const swim = {
  activityType: ActivityType.Swimming,
  distance: 1500,
  poolLengthUnit: 'Metric',
  dataPoints: [10, 11].map((tick) => ({ ...readings, tick, elevationInMeters: 2, time: '2024-03-05T18:04:09' })),
  intervalSummaries: [{ id: 1, title: 'Lap', startTick: 0, endTick: 2, avgCadence: 31, distance: 25 }],
}

function open(answer: () => Promise<any>) {
  const clock = new TestClock()
  const details = vi.fn(answer)
  return { clock, details, service: new ActivityFileModelService({ details }, { log() {} }, clock) }
}

test('the details of a swim can be read like the data of a ride', async () => {
  vi.stubEnv('TZ', 'America/New_York')
  const { service } = open(async () => swim)
  const [, model] = await service.getModel('swim')
  expect(model).toMatchObject({ activityType: ActivityType.Swimming, distance: 1500, poolLengthUnit: 'Metric' })
  const nothing = { power: null, targetPower: null, startTargetPower: null }
  const time = new Date('2024-03-05T18:04:09Z')
  expect(model?.workoutData[1]).toEqual(second(1, { ...nothing, cadence: 30, heartRate: 120, speed: 3, distance: 0.8, altitude: 2, time }))
  expect(model?.intervalData).toMatchObject([{ name: 'Lap', start: 0, end: 2, averageCadence: 31, averageHeartRate: 0, distance: 25 }])
})

test('a file is fetched again two minutes after its last use', async () => {
  const { clock, details, service } = open(async () => swim)
  const [[, one], [, other]] = await Promise.all([service.getModel('swim'), service.getModel('swim')])
  expect(one).toBe(other)
  clock.pass(119_999)
  await service.getModel('swim')
  clock.pass(119_999)
  await service.getModel('swim')
  expect(details).toHaveBeenCalledTimes(1)
  clock.pass(120_000)
  await service.getModel('swim')
  expect(details).toHaveBeenCalledTimes(2)
})

test('a failed fetch is returned as an error and not cached', async () => {
  const { clock, details, service } = open(async () => null)
  const cause = new Error('503')
  details.mockRejectedValueOnce(cause)
  const [error] = await service.getModel('swim')
  expect(error).toMatchObject({ message: 'Error retrieving details for activity with guid: swim', cause })
  expect(clock.waiting).toBe(0)
  await expect(service.getModel('swim')).rejects.toThrow('<ActivityFileModelService> fetched model is null')
  expect(clock.waiting).toBe(0)
})
