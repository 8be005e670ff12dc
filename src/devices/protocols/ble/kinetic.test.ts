import { expect, test } from 'vitest'
import { TaggedLogger } from '../../../core/logging/tagged-logger'
import { TrainerMode } from '../../../enums/devices'
import type { DeviceBehavior } from '../behavior'
import { InRideTwoBLEBehavior } from './kinetic-in-ride'
import { SmartControlBLEBehavior } from './kinetic-smart-control'
import { TestDevice } from './test-device'

function connect<Behavior extends DeviceBehavior>(Behavior: new (logger: TaggedLogger) => Behavior, systemId = '11 22 33 08 55 0a') {
  const device = new TestDevice('Kinetic', {
    DeviceInformation: ['SystemId'],
    KineticInRide: ['KineticInRidePowerMeasurement', 'KineticInRideControlPoint'],
    KineticSmartControl: [
      'KineticSmartControlPowerCharacteristic',
      'KineticSmartControlConfigCharacteristic',
      'KineticSmartControlControlPoint',
    ],
  })
  const behavior = new Behavior(new TaggedLogger(Behavior.name, { log() {} }))
  behavior.init(device)
  if (systemId) device.send(behavior, 'SystemId', systemId)
  return { device, behavior }
}

const rounded = ({ power, speed, cadence }: DeviceBehavior) => [power, speed, cadence].map((value) => value && Math.round(value))

/** Messages of an inRide sensor, one for each of the four ways in which it scrambles them. */
const inRide = {
  still: '00 17 13 09 14 14 16 0e 1c 18 e3 0d 1f 16 12 17 12 1d 22 0a',
  riding: '00 95 18 3b 4e 14 24 0e 1c 18 e3 8f 1f 16 12 17 19 1d 22 0a',
  /** A message that reports that the roller came to a stop in 1.2 s at the last calibration, which is implausible. */
  uncalibrated: '40 9a 0a 13 0a 9d 2c 16 19 14 8c 11 14 24 0e 4a 94 17 29 0f',
  /** A message that reports that the roller came to a stop in 5 s, which means that the trainer has the heavy flywheel. */
  heavy: '80 1b 96 44 93 0e 1a 20 0d 1b 14 23 15 0c 0f 38 20 0c 23 8e',
  coasting: 'c0 11 1d 96 fb 1b 3b 18 10 14 30 16 20 0c f7 11 0e 14 23 55',
  idle: '50 9a 0a 13 0a 07 2c 16 19 14 f5 11 14 24 0e 4a 94 17 29 0f',
  ready: '61 9a 0a 13 0a 07 2c 16 19 14 f5 11 14 24 0e 4a 94 17 29 0f',
  active: 'b0 1b 96 44 93 0e 1a 20 0d 1b 14 23 15 0c 0f 38 20 0e 23 ee',
  /** Messages at the end of a calibration in which the roller came to a stop in 1.9 s, and of one with 3 s. */
  done: 'c0 11 1d 96 e8 1b 3b 18 10 27 30 4c 20 0c 18 11 0e 14 23 8b',
  tooSlow: 'c0 11 1d 96 9b 1b 3b 18 10 14 30 4c 20 0c 18 11 0e 15 23 8b',
  refused: '03 95 18 3b 4e 14 24 0e 1c 18 e3 8f 1f 16 12 17 19 1d 22 0a',
}

test.each<[keyof typeof inRide, watts: number]>([
  ['still', 0],
  ['riding', 226],
  ['uncalibrated', 226],
  ['heavy', 251],
  ['coasting', 0],
])('an inRide sensor that sends "%s" shows %i W', (record, watts) => {
  const { device, behavior } = connect(InRideTwoBLEBehavior)
  device.send(behavior, 'KineticInRidePowerMeasurement', inRide[record])
  expect(rounded(behavior).slice(0, 2)).toEqual([watts, record === 'still' ? 0 : 30])
  device.send(behavior, 'KineticInRidePowerMeasurement', inRide[record].slice(3))
  expect(Math.round(behavior.power!)).toBe(watts)
})

test('two inRide sensors smooth their cadence separately', () => {
  const sensors = [connect(InRideTwoBLEBehavior), connect(InRideTwoBLEBehavior)]
  const cadences = [inRide.riding, inRide.heavy, inRide.riding, inRide.riding, inRide.coasting].map((record) =>
    sensors.map(({ device, behavior }) => {
      device.send(behavior, 'KineticInRidePowerMeasurement', record)
      return Math.round(behavior.cadence!)
    }),
  )
  expect(cadences).toEqual([42, 62, 83, 83, 0].map((cadence) => [cadence, cadence]))
})

type Records = (keyof typeof inRide)[]

test.each<[Records, unknown]>([
  [['riding', 'idle', 'ready', 'active', 'done'], { successful: true, data: { time: 1.9, timestamp: 1_000_000 } }],
  [['ready', 'active', 'tooSlow'], { successful: false, data: { time: 1.75, timestamp: 1_000_000 } }],
  [['ready', 'riding'], { successful: false }],
  [['refused'], { successful: false }],
])("an inRide sensor's spin-down with the records %j", async (records, result) => {
  const { device, behavior } = connect(InRideTwoBLEBehavior)
  await behavior.requestCalibration()
  expect(device.written).toEqual(['33 55 03'])
  for (const record of records) {
    expect(behavior.isCalibrating).toBe(true)
    device.send(behavior, 'KineticInRidePowerMeasurement', inRide[record])
    if (['ready', 'active'].includes(record)) expect(behavior.isCalibrationReady).toBe(true)
  }
  const { isCalibrating, spindownCalibrationResult } = behavior
  const time = spindownCalibrationResult?.data?.time
  expect(isCalibrating).toBe(false)
  expect({ ...spindownCalibrationResult, ...(time && { data: { time: Number(time.toFixed(3)), timestamp: 1_000_000 } }) }).toEqual(result)
})

test('a calibration rejects while the sensor’s system id is unknown', async () => {
  const { behavior } = connect(InRideTwoBLEBehavior, '')
  await expect(behavior.requestCalibration()).rejects.toThrow('InRideTwoBLEBehavior: Kinetic System ID is undefined.')
  expect(behavior.isCalibrating).toBe(false)
})

test.each([
  ['12 ff cf eb 06 e4 5f 17 69 d7 f9 2b 1e 5a', [210, 25, 90]],
  ['12 ff cf eb d4 74 ac d1 1d 84 e7 dd 14 5a', [0, 0, 0]],
  ['fa 59 f3 c6 a6 3c dd 14 1b 60 48 7e e4 af a3 d1 11 17', [210, 32, 90]],
])('a Smart Control trainer’s record %s is decoded', (record, values) => {
  const { device, behavior } = connect(SmartControlBLEBehavior)
  device.send(behavior, 'KineticSmartControlPowerCharacteristic', record)
  expect(rounded(behavior)).toEqual(values)
  device.send(behavior, 'KineticSmartControlPowerCharacteristic', '12 ff 5a')
  expect(rounded(behavior)).toEqual(values)
})

test.each([
  [{ mode: TrainerMode.Erg, targetWatts: 250 }, '93 8e 0a 17 00'],
  [{ mode: TrainerMode.Erg, targetWatts: 70_000 }, '93 8e f5 dd 00'],
  [{ mode: TrainerMode.Erg, targetWatts: -5 }, '93 8e 0a ed 00'],
  [{ mode: TrainerMode.Resistance, scale: 0.5 }, '93 8c 69 d7 00'],
  [{ mode: TrainerMode.Resistance, scale: 1.3 }, '93 8c 16 07 00'],
])('a Smart Control trainer receives %j', async (request, bytes) => {
  const { device, behavior } = connect(SmartControlBLEBehavior)
  await behavior.setTrainerMode(request)
  expect(device.written).toEqual([bytes])
})

test('a Smart Control trainer’s spin-down ends with its own result, not with the previous one', async () => {
  const { device, behavior } = connect(SmartControlBLEBehavior)
  const complete = 'c4 97 ae 22 db f0 b4 c9 0f 7b 49 47 33'
  const send = (record: string) => device.send(behavior, 'KineticSmartControlConfigCharacteristic', record)
  send(complete)
  expect(behavior.spindownCalibrationResult).toBeNull()
  await behavior.requestCalibration()
  await behavior.setTrainerMode({ mode: TrainerMode.Erg, targetWatts: 250 })
  expect(device.written).toEqual(['90 fd 2c 00'])
  send(complete)
  send('c4 97 ae 22 db f0 b4 c2 73 26 dc 85 33')
  expect(behavior).toMatchObject({ isCalibrating: true, isCalibrationReady: false })
  send('c4 97 ae 22 db f0 b4 c1 01 91 6d d0 33')
  device.clock.pass(60_000)
  expect(behavior).toMatchObject({ isCalibrating: true, isCalibrationReady: true })
  send(complete)
  const result = { successful: true, data: { time: 2.5, timestamp: device.clock.now() } }
  device.clock.pass(1000)
  send(complete)
  expect(behavior).toMatchObject({ isCalibrating: false, spindownCalibrationResult: result })
})
