import { reaction } from 'mobx'
import { expect, test, vi } from 'vitest'
import { TaggedLogger } from '../../../core/logging/tagged-logger'
import { TrainerMode } from '../../../enums/devices'
import { ConnectionState } from '../../states'
import { powerBeamBehaviorFactory } from './cycleops'
import { TestDevice } from './test-device'

function connect(name: string) {
  const device = new TestDevice(name, { CyclingPower: ['CyclingPowerMeasurement'], PowerBeam: ['PowerBeamControlPoint'] })
  const log = vi.fn()
  const makeTaggedLogger = (tag: string) => Object.assign(new TaggedLogger(tag, { log() {} }), { log })
  const behavior = powerBeamBehaviorFactory.create(device.ble, { makeTaggedLogger })!
  behavior.init(device)
  return { device, behavior, log, send: (bytes: string) => device.send(behavior, 'PowerBeamControlPoint', bytes) }
}

const headless = '00 10 00 00 00 00 00 00 00 00'
const warmUp = '00 10 04 00 00 00 00 00 00 00'
const rollDown = '00 10 05 00 00 00 00 00 00 00'

test.each([
  ['PowerBeam Pro', 'PowerBeamProBLEBehavior', null],
  ['CycleOps MAGNUS', 'CycleOpsMagnusBeamProBLEBehavior', 90],
  ['Hammer 12345', 'CycleOpsHammerBLEBehavior', 90],
])('%s is controlled by %s', async (name, behaviorName, cadence) => {
  const { device, behavior } = connect(name)
  device.send(behavior, 'CyclingPowerMeasurement', '20 00 d2 00 00 00 00 00')
  device.send(behavior, 'CyclingPowerMeasurement', '20 00 d2 00 03 00 00 08')
  expect(behavior).toMatchObject({ name: behaviorName, power: 210, cadence, speed: null })
  await behavior.setTrainerMode!({ mode: TrainerMode.Erg, targetWatts: 300 })
  await behavior.setTrainerMode!({ mode: TrainerMode.Standard, level: 3 })
  expect(device.written).toEqual(['00 10 01 2c 01 00 00 00 00 00', '00 10 02 70 17 1e 00 00 00 00'])
})

test('a Hammer’s spin-down goes from warm-up through roll-down to its duration', async () => {
  const { device, behavior, send } = connect('Hammer 12345')
  await behavior.requestCalibration!()
  await behavior.requestCalibration!()
  expect(device.takeWritten()).toEqual([headless])
  device.clock.pass(2000)
  expect(device.takeWritten()).toEqual([warmUp])
  send('01 00 00 10 03 00 00 00 00 00')
  device.clock.pass(20_000)
  expect(behavior).toMatchObject({ isCalibrating: true, isCalibrationReady: false })
  send('01 00 00 10 04 00 00 00 00 00')
  expect(behavior.isCalibrationReady).toBe(true)
  send('01 00 05 10 01 00 00 00 00 00')
  expect(device.takeWritten()).toEqual([])
  send('01 00 05 10 00 00 00 00 00 00')
  expect(device.takeWritten()).toEqual([rollDown])
  send('01 00 09 10 d0 07 00 00 00 04')
  send('01 00 09 10 d0 07 00 00 00')
  expect(behavior.isCalibrating).toBe(true)
  send('01 00 09 10 d0 07 00 00 00 05')
  expect(behavior).toMatchObject({
    isCalibrating: false,
    spindownCalibrationResult: { successful: true, data: { time: 2, timestamp: device.clock.now() } },
  })
  expect(device.takeWritten()).toEqual([headless])
})

type Connection = ReturnType<typeof connect>

test.each<[end: string, written: readonly string[], (connection: Connection) => unknown, result: unknown]>([
  ['cancelled before it began', [headless, headless], ({ behavior }) => behavior.cancelCalibration!(), null],
  [
    'that the trainer reports as failed',
    [headless, rollDown, headless],
    ({ device, send }) => {
      device.clock.pass(2000)
      send('01 00 09 10 d0 07 00 00 00 06')
    },
    { successful: false },
  ],
  ['without an answer', [headless, rollDown, headless], ({ device }) => device.clock.pass(302_000), { successful: false }],
  [
    'that ends with a lost connection',
    [headless, headless],
    ({ device }) => device.ble.setConnectionState(ConnectionState.Disconnected),
    { successful: false },
  ],
])('after a calibration %s the trainer is back in its normal mode', async (_, written, end, spindownCalibrationResult) => {
  const connection = connect('PowerBeam Pro')
  const { device, behavior } = connection
  await behavior.requestCalibration!()
  await end(connection)
  expect(behavior).toMatchObject({ isCalibrating: false, spindownCalibrationResult })
  device.clock.pass(10_000)
  expect(device.written).toEqual(written)
})

test('a target set as soon as a calibration ends is the last command that the trainer receives', async () => {
  const { device, behavior, send } = connect('PowerBeam Pro')
  reaction(
    () => behavior.isCalibrating,
    (isCalibrating) => isCalibrating || behavior.setTrainerMode!({ mode: TrainerMode.Erg, targetWatts: 300 }),
  )
  await behavior.requestCalibration!()
  device.clock.pass(2000)
  send('01 00 09 10 d0 07 00 00 00 05')
  expect(device.written.slice(-2)).toEqual([headless, '00 10 01 2c 01 00 00 00 00 00'])
})

test('a failed command is logged, even if its caller does not wait for the result', async () => {
  const { device, behavior, log } = connect('PowerBeam Pro')
  await behavior.requestCalibration!()
  device.writeError = new Error('Out of range')
  device.clock.pass(2000)
  await Promise.resolve()
  expect(log).toHaveBeenLastCalledWith(`PowerBeam Pro has not taken "${rollDown}" at Power Beam Control Point: Out of range`)
})
