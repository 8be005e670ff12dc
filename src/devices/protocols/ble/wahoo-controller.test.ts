import { expect, test } from 'vitest'
import { TaggedLogger } from '../../../core/logging/tagged-logger'
import { type StandardLevel, TrainerMode } from '../../../enums/devices'
import { ConnectionState } from '../../states'
import { EmotionBLEBehavior } from './emotion'
import { WahooKickrBLEBehavior } from './kickr'
import { OneUpUsaBLEBehavior } from './one-up-usa'
import { TestDevice } from './test-device'
import type { WahooControlledTrainer } from './wahoo-controller'

const { Erg, Resistance, Standard } = TrainerMode

function connect(name = 'KICKR 5A3F', Behavior: new (logger: TaggedLogger) => WahooControlledTrainer = WahooKickrBLEBehavior) {
  const device = new TestDevice(name, {
    CyclingPower: ['CyclingPowerMeasurement', 'WahooCyclingPowerControlPoint'],
    DeviceInformation: ['FirmwareRevisionString', 'HardwareRevisionString'],
    WahooAdvancedFitnessMachineService: ['WahooAdvancedFitnessMachineControlPoint'],
  })
  const behavior = new Behavior(new TaggedLogger(name, { log() {} }))
  behavior.init(device)
  const send = (bytes: string) => device.send(behavior, 'WahooCyclingPowerControlPoint', bytes)
  return { device, behavior, send }
}

test.each([
  [{ mode: Erg, targetWatts: 250 }, '42 fa 00'],
  // Power match can produce negative targets.
  [{ mode: Erg, targetWatts: -5 }, '42 00 00'],
  [{ mode: Erg, targetWatts: 70_000 }, "Can't set target watts above 65535"],
  [{ mode: Resistance, scale: 0 }, '40 ff 3f'],
  [{ mode: Resistance, scale: 0.25 }, '40 ff 2f'],
  [{ mode: Resistance, scale: 1 }, '40 00 00'],
  [{ mode: Resistance, scale: 1.01 }, 'Resistance scale must be in the range [0, 1]'],
  [{ mode: Standard, level: 0 }, '41 00'],
  [{ mode: Standard, level: 10 as StandardLevel }, 'Standard level must be in the range [0, 9]'],
])('%j is written as, or rejects with, "%s"', async (request, expected) => {
  const { device, behavior } = connect()
  const failure = await behavior.setTrainerMode(request).catch((error: Error) => error.message)
  expect(failure ?? device.written.join()).toBe(expected)
  expect(device.written).toHaveLength(failure ? 0 : 1)
})

test('a command that the trainer refuses rejects', async () => {
  const { device, behavior } = connect()
  device.writeError = new Error('link lost')
  await expect(behavior.setTrainerMode({ mode: Erg, targetWatts: 200 })).rejects.toThrow('link lost')
})

test.each([
  [25, '66 6c 07'],
  [-3, '66 00 00'],
  [5.5, '66 26 02'],
])('a tilt of %d %% is sent as %s', async (percent, bytes) => {
  const { device, behavior } = connect()
  await (behavior as WahooKickrBLEBehavior).setTargetTilt(percent)
  expect(device.written).toEqual([bytes])
})

test('a spin-down leaves ERG mode first, and ends with the trainer’s result', async () => {
  const { device, behavior, send } = connect()
  await behavior.setTrainerMode({ mode: Erg, targetWatts: 200 })
  device.takeWritten()
  await behavior.requestCalibration()
  expect(device.takeWritten()).toEqual(['41 03'])
  send('01 41 01 00')
  send('01 41 01 00')
  expect(device.takeWritten()).toEqual(['49'])
  expect(behavior).toMatchObject({ isCalibrating: true, isCalibrationReady: false })
  send('01 49 01 00')
  expect(behavior).toMatchObject({ isCalibrating: true, isCalibrationReady: true })
  device.clock.pass(60_000)
  send('5a b8 0b f4 7e 10 00')
  expect(behavior).toMatchObject({
    isCalibrating: false,
    spindownCalibrationResult: { successful: true, data: { time: 3, offset: 16, timestamp: device.clock.now() } },
  })
  expect(behavior.spindownCalibrationResult?.data?.temperature).toBeCloseTo(25)
})

type Connection = ReturnType<typeof connect>

test.each<[end: string, (connection: Connection) => unknown, result: unknown]>([
  ['a refusal', ({ send }) => send('01 49 00 00'), { successful: false }],
  ['a result with only zeros', ({ send }) => ['01 49 01 00', '5a 00 00 f4 7e 00 00'].map(send), { successful: false }],
  ['a timeout', ({ device }) => device.clock.pass(10_000), { successful: false }],
  ['a lost connection', ({ device }) => device.ble.setConnectionState(ConnectionState.Disconnected), { successful: false }],
  ['cancelling', ({ behavior }) => behavior.cancelCalibration(), null],
])('a spin-down ends after %s', async (_, end, spindownCalibrationResult) => {
  const connection = connect('1UpUSA 7', OneUpUsaBLEBehavior)
  const { device, behavior, send } = connection
  await behavior.requestCalibration()
  expect(device.written).toEqual(['49'])
  await end(connection)
  const ended = { isCalibrating: false, isCalibrationReady: false, spindownCalibrationResult }
  expect(behavior).toMatchObject(ended)
  send('5a b8 0b f4 7e 10 00')
  expect(behavior).toMatchObject(ended)
})

/** The trainer's messages report 210 W, and 10 turns of the wheel and 3 of the cranks in two seconds: 300 and 90 rpm. */
const measurements = ['30 00 d2 00 00 00 00 00 00 00 00 00 00 00', '30 00 d2 00 0a 00 00 00 00 10 03 00 00 08']

test.each([
  ['KICKR 5A3F', WahooKickrBLEBehavior, { power: 210, cadence: 90, speed: 37 }],
  ['1UpUSA 7', OneUpUsaBLEBehavior, { power: 210, cadence: 90, speed: 36 }],
  ['E-Motion 3', EmotionBLEBehavior, { power: 210, cadence: null, speed: 36 }],
])('the measurements of %s are decoded', (name, Behavior, values) => {
  const { device, behavior } = connect(name, Behavior)
  device.userConfigurationStore.wheelCircumference = 2000
  for (const bytes of measurements) device.send(behavior, 'CyclingPowerMeasurement', bytes)
  expect(behavior).toMatchObject(values)
  // The trainer's counter of wheel turns starts again, which looks like 2000 turns in no time.
  if (behavior instanceof WahooKickrBLEBehavior) {
    device.send(behavior, 'CyclingPowerMeasurement', '30 00 d2 00 da 07 00 00 01 10 03 00 00 08')
    expect(behavior.speed).toBe(37)
  }
  // The trainer's message was cut off before the power.
  device.send(behavior, 'CyclingPowerMeasurement', '00 00')
  expect(behavior.power).toBe(210)
})

test.each([
  ['KICKR BIKE 0A1B', '', '', true, [Erg, Standard]],
  ['Wahoo KICKR 5A3F DIRCON', '', '', true, [Erg, Resistance, Standard]],
  ['KICKR CORE 1234', '1.3.16', '', false, [Erg, Resistance, Standard]],
  ['KICKR CORE 1234', '1.3.17', '', true, [Erg, Resistance, Standard]],
  ['KICKR CORE 1234', '1.10.0', '', true, [Erg, Resistance, Standard]],
  ['KICKR CORE 1234', 'unknown', '', false, [Erg, Resistance, Standard]],
  ['KICKR 5A3F', '4.0.0', '5', false, [Erg, Resistance, Standard]],
  ['KICKR 5A3F', '4.0.0', '6', true, [Erg, Resistance, Standard]],
])(
  '%s with firmware "%s" and hardware "%s" calibrates itself: %s',
  (name, firmware, hardware, supportsAutoCalibration, supportedTrainerModes) => {
    const { device, behavior } = connect(name)
    const hex = (text: string) => Buffer.from(text).toString('hex').replace(/..\B/g, '$& ')
    if (firmware) device.send(behavior, 'FirmwareRevisionString', hex(firmware))
    if (hardware) device.send(behavior, 'HardwareRevisionString', hex(hardware))
    expect(behavior).toMatchObject({ supportsAutoCalibration, supportedTrainerModes })
  },
)
