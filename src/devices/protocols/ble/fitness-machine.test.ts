import { reaction } from 'mobx'
import { expect, test } from 'vitest'
import { TaggedLogger } from '../../../core/logging/tagged-logger'
import { SensorType, TrainerMode } from '../../../enums/devices'
import { ConnectionState } from '../../states'
import type { TrainerModeRequest } from '../trainer-modes'
import { fitnessMachineBehaviorFactory } from './fitness-machine'
import { TestDevice } from './test-device'

const { Erg, Resistance } = TrainerMode
const loggers = { makeTaggedLogger: (tag: string) => new TaggedLogger(tag, { log() {} }) }
const erg = (targetWatts: number): TrainerModeRequest => ({ mode: Erg, targetWatts })
const resistance = (scale: number): TrainerModeRequest => ({ mode: Resistance, scale })

const characteristics = {
  control: 'FitnessMachineControlPoint',
  features: 'FitnessMachineFeature',
  data: 'FitnessMachineIndoorBikeData',
  status: 'FitnessMachineStatus',
  resistanceRange: 'FitnessMachineResistanceRange',
  powerRange: 'FitnessMachinePowerRange',
} as const

const [askForControl, control, refusal, controlLost] = ['00', '80 00 01', '80 00 04', 'ff'] as const

function connect() {
  const device = new TestDevice('Trainer', { FitnessMachine: Object.values(characteristics) })
  const behavior = fitnessMachineBehaviorFactory.create(device.ble, loggers)!
  behavior.init(device)
  return {
    device,
    behavior,
    says: (what: keyof typeof characteristics, bytes: string) => device.send(behavior, characteristics[what], bytes),
    steer: (request: TrainerModeRequest) => behavior.setTrainerMode!(request),
    /** Lets the time pass and returns the bytes that the application has sent to the trainer meanwhile. */
    pass(milliseconds: number) {
      device.clock.pass(milliseconds)
      return device.takeWritten()
    },
  }
}

function connectWithControl() {
  const trainer = connect()
  expect(trainer.pass(1999)).toEqual([])
  expect(trainer.pass(1)).toEqual([askForControl])
  trainer.says('control', control)
  return trainer
}

test.each([
  ['Trainer', true],
  ['', true],
  ['HAMMER 1', false],
])('a fitness machine named "%s" gets the standard behaviour: %s', (name, isOne) =>
  expect(fitnessMachineBehaviorFactory.create(new TestDevice(name, { FitnessMachine: [] }).ble, loggers) !== undefined).toBe(isOne),
)

test('a trainer shows its measurements, and keeps those that a message omits', () => {
  const { behavior, says } = connect()
  // 25.5 km/h, 90.5 rpm, 250 W.
  says('data', '44 00 f6 09 b5 00 fa 00')
  // The trainer sends a heart rate of 120 bpm and no other values.
  says('data', '01 02 78')
  expect(behavior).toMatchObject({ speed: 25.5, cadence: 90.5, power: 250, heartRate: 120, supportsHeartRate: true })
})

test.each<[string | null, SensorType, TrainerMode[], boolean]>([
  [null, SensorType.Trainer, [Erg, Resistance], false],
  ['02 40 00 00 0c 80 00 00', SensorType.Trainer, [Erg, Resistance], true],
  ['02 40 00 00 04 00 00 00', SensorType.Trainer, [Resistance], false],
  ['02 40 00 00 00 00 00 00', SensorType.Power, [], false],
])(
  'the features %s decide on sensor type and trainer modes',
  (features, sensorType, supportedTrainerModes, supportsSpindownCalibration) => {
    const { behavior, says } = connect()
    if (features) says('features', features)
    expect(behavior).toMatchObject({ sensorType, supportedTrainerModes, supportsSpindownCalibration })
  },
)

/** Each entry has a requested mode and target, the trainer's ranges of power and resistance, and the bytes sent to the trainer. */
test.each<[TrainerModeRequest, string | null, string | null, string]>([
  [erg(250), null, null, '05 fa 00'],
  [erg(5000), null, null, '05 88 13'],
  [erg(5000), '32 00 d0 07 01 00', null, '05 d0 07'],
  [erg(25), '32 00 d0 07 01 00', null, '05 32 00'],
  [erg(250), '00 00 00 00 01 00', null, '05 fa 00'],
  [resistance(1), null, null, '04 64 00'],
  [resistance(0.5), null, '00 00 c8 00 01 00', '04 64 00'],
  [resistance(0.5), null, '00 c8 01', '04 64 00'],
])('%o within the ranges %s and %s is written as %4$s', async (request, powerRange, resistanceRange, written) => {
  const { device, says, steer } = connectWithControl()
  if (powerRange) says('powerRange', powerRange)
  if (resistanceRange) says('resistanceRange', resistanceRange)
  await steer(request)
  expect(device.takeWritten()).toEqual([written])
})

test('a target rejects when it is invalid or the trainer refuses it', async () => {
  const { device, steer } = connectWithControl()
  await expect(steer(erg(70_000))).rejects.toThrow("Can't set target watts above 65535")
  await expect(steer(resistance(1.5))).rejects.toThrow('Resistance scale must be in the range [0, 1]')
  expect(device.written).toEqual([])
  device.writeError = new Error('Not taken')
  await expect(steer(erg(200))).rejects.toThrow('Not taken')
})

test('while a trainer refuses control, the newest target waits, and is written when control is granted', async () => {
  const { device, says, steer, pass } = connectWithControl()
  says('status', controlLost)
  const targets = Promise.all([steer(erg(150)), steer(erg(200))])
  for (let i = 0; i < 3; i++) {
    expect(pass(2000)).toEqual([askForControl])
    says('control', refusal)
  }
  says('control', control)
  await targets
  expect(device.takeWritten()).toEqual(['05 c8 00'])
  expect(pass(60_000)).toEqual([])

  // While no target waits to be sent, the application requests control of the trainer only once.
  says('status', controlLost)
  expect(pass(60_000)).toEqual([askForControl])
})

test('disconnecting ends control and drops the target that waits for it', async () => {
  const { device, says, steer, pass } = connect()
  const target = steer(erg(200))
  device.ble.setConnectionState(ConnectionState.Disconnected)
  await expect(target).rejects.toThrow('Trainer was disconnected')
  await expect(steer(erg(200))).rejects.toThrow("Trainer isn't connected")
  expect(pass(60_000)).toEqual([])
  device.ble.setConnectionState(ConnectionState.Connected)
  expect(pass(2000)).toEqual([askForControl])
  says('control', control)
  expect(device.takeWritten()).toEqual([])
})

/** Each entry has the trainer's answer to a request for a calibration, the speed to reach, the final status and the result. */
test.each([
  ['80 13 01 b0 04 b8 0b', 30, '14 02 d0 07', { successful: true, data: { timestamp: 1_002_000, time: 2 } }],
  ['80 13 01 d0 07 b8 0b', 20, '14 03', { successful: false }],
  ['80 13 01', 38.62, '14 03', { successful: false }],
])('a spin-down with the answer %s has a target speed of %i km/h and a result', async (answer, readySpeed, end, result) => {
  const { device, behavior, says } = connectWithControl()
  await behavior.requestCalibration!()
  expect(device.takeWritten()).toEqual(['13 01'])
  expect(behavior).toMatchObject({ isCalibrating: true, isCalibrationReady: false })
  says('control', answer)
  says('status', '14 04')
  expect(behavior).toMatchObject({ isCalibrating: true, isCalibrationReady: true, spindownCalibrationReadySpeed: readySpeed })
  says('status', end)
  expect(behavior).toMatchObject({ isCalibrating: false, isCalibrationReady: false, spindownCalibrationResult: result })
})

test('a spin-down ends when the trainer refuses it, and the trainer is told when the rider cancels', async () => {
  const { device, behavior, says } = connectWithControl()
  await behavior.requestCalibration!()
  says('control', '80 13 04')
  expect(behavior).toMatchObject({ isCalibrating: false, spindownCalibrationResult: { successful: false } })
  await behavior.cancelCalibration!()
  await behavior.requestCalibration!()
  await behavior.cancelCalibration!()
  expect(behavior).toMatchObject({ isCalibrating: false, spindownCalibrationResult: null })
  expect(device.takeWritten()).toEqual(['13 01', '13 01', '13 02'])
})

test('a trainer that lost our control without notice receives the last target again when control is back', async () => {
  const { says, steer, pass } = connectWithControl()
  await steer(erg(250))
  expect(pass(0)).toEqual(['05 fa 00'])
  // The trainer answers a target with "control not permitted".
  says('control', '80 05 05')
  expect(pass(2000)).toEqual([askForControl])
  says('control', refusal)
  expect(pass(2000)).toEqual([askForControl])
  says('control', control)
  expect(pass(0)).toEqual(['05 fa 00'])
})

test('our last target replaces that of another application when control is back', async () => {
  const { says, steer, pass } = connectWithControl()
  await steer(erg(250))
  says('status', controlLost)
  expect(pass(2000)).toEqual(['05 fa 00', askForControl])
  says('control', control)
  expect(pass(0)).toEqual(['05 fa 00'])
})

test('after another application has released a trainer, it can be calibrated', async () => {
  const { behavior, says, pass } = connect()
  pass(2000)
  says('control', refusal)
  await behavior.requestCalibration!()
  says('control', '80 13 05')
  expect(behavior.isCalibrating).toBe(false)
  expect(pass(60_000)).toEqual(['13 01', askForControl])
})

test('a target set as soon as a calibration is cancelled is the last command that the trainer receives', async () => {
  const { device, behavior, steer } = connectWithControl()
  await behavior.requestCalibration!()
  reaction(
    () => behavior.isCalibrating,
    () => steer(erg(250)),
  )
  await behavior.cancelCalibration!()
  expect(device.takeWritten()).toEqual(['13 01', '13 02', '05 fa 00'])
})
