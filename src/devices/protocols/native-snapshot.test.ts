import { autorun, observable, runInAction } from 'mobx'
import { expect, test, vi } from 'vitest'
import { TestClock } from '../../core/clock'
import { TaggedLogger } from '../../core/logging/tagged-logger'
import { SensorType, TrainerMode } from '../../enums/devices'
import { NativeAntDevice } from '../transports/native/ant-device'
import type { NativeSessionAntModule } from '../transports/native/ant-module'
import { NativeBleDevice } from '../transports/native/ble-device'
import type { NativeSnapshot } from '../transports/native/protocol'
import type { NativeSessionModule } from '../transports/native/session-module'
import type { BehaviorDevice } from './behavior'
import { NativeSnapshotBehavior } from './native-snapshot'

const { Erg, Resistance, Sim, Standard } = TrainerMode

const done = async () => {}

function connect() {
  const clock = new TestClock()
  const setTrainerMode = vi.fn(done)
  const cancelCalibration = vi.fn(done)
  const session: Partial<NativeSessionModule> = { setTrainerMode, cancelCalibration, requestCalibration: done }
  const ble = new NativeBleDevice('a', session as NativeSessionModule, clock)
  const log = new TaggedLogger('', { log() {} })
  const logged = vi.spyOn(log, 'log')
  const behavior = new NativeSnapshotBehavior(ble, log)
  const tell = (snapshot: Partial<NativeSnapshot>) => void ble.applySnapshot({ id: 'a', ...snapshot })
  const device = observable({ name: 'Trainer', isConnected: false, clock }, { clock: false })
  behavior.init(device as Partial<BehaviorDevice> as BehaviorDevice)
  return { clock, device, behavior, setTrainerMode, cancelCalibration, logged, tell }
}

test.each<[Partial<NativeSnapshot>, Partial<NativeSnapshotBehavior>]>([
  [{}, { sensorType: SensorType.None, power: null, supportsPower: false, isTrainer: false, supportedTrainerModes: [], rrStream: null }],
  [
    { sensorType: 'trainer', power: 0, cadence: null },
    { sensorType: SensorType.Trainer, power: 0, cadence: null },
  ],
  [
    { sensorType: 'controller', controllerInput: { pressSeq: 3, pressed: ['a'] } },
    { sensorType: SensorType.None, isController: true, controllerInput: { pressSeq: 3, pressed: ['a'] } },
  ],
  [{ supportedTrainerModes: ['erg', 'constructor', 'standard'] }, { supportedTrainerModes: [Erg, Standard] }],
  [{ defaultTestMode: { mode: 'erg' } }, { defaultTestMode: { Mode: Erg } }],
  [{ defaultTestMode: { mode: 'resistance', scale: 0.3 } }, { defaultTestMode: { Mode: Resistance, Scale: 0.3 } }],
  [{ defaultTestMode: { mode: 'standard', level: 3 } }, { defaultTestMode: { Mode: Standard, Level: 3 } }],
  [{ defaultTestMode: { mode: 'slope' } }, { defaultTestMode: null }],
  [
    { trainerTimeOffset: 2, trainerDownTimeOffset: 0 },
    { trainerUpTimeOffset: 2, trainerDownTimeOffset: 0 },
  ],
  [{ rrTotal: 0, rrRecent: [], rrEpoch: 5 }, { rrStream: null }],
  [{ rrTotal: 1, rrRecent: [800] }, { rrStream: null }],
  [{ rrTotal: 1, rrRecent: [800], rrEpoch: 5 }, { rrStream: { total: 1, recent: [800], epoch: 5 } }],
])('the snapshot %j is decoded', (snapshot, values) => {
  const { behavior, tell } = connect()
  tell(snapshot)
  expect(behavior).toMatchObject(values)
})

test('a device with an outdated snapshot has no measurements and no calibration, but keeps its abilities', () => {
  const { clock, behavior, tell } = connect()
  const seen: unknown[] = []
  const unfollow = autorun(() => seen.push([behavior.power, behavior.isCalibrating, behavior.supportsPower, behavior.rrStream?.total]))
  const snapshot = { power: 250, supportsPower: true, isCalibrating: true, rrTotal: 1, rrRecent: [800], rrEpoch: 5 }
  tell(snapshot)
  // A snapshot of the device with the same values doesn't notify observers.
  tell({ ...snapshot, rrRecent: [800] })
  clock.pass(15_000)
  unfollow()
  expect(seen).toEqual([
    [null, false, false, undefined],
    [250, true, true, 1],
    [null, false, true, 1],
  ])
})

test('a trainer receives the supported modes, and the call rejects when that fails', async () => {
  const { behavior, setTrainerMode } = connect()
  await behavior.setTrainerMode({ mode: Erg, targetWatts: 200 })
  await behavior.setTrainerMode({ mode: Resistance, scale: 0 })
  await behavior.setTrainerMode({ mode: Standard, level: 3 })
  await behavior.setTrainerMode({ mode: Sim })
  expect(setTrainerMode.mock.calls).toEqual([
    ['a', 'erg', 200],
    ['a', 'resistance', 0],
    ['a', 'standard', 3],
  ])
  setTrainerMode.mockRejectedValue(new Error('The program has ended'))
  await expect(behavior.setTrainerMode({ mode: Erg, targetWatts: 200 })).rejects.toThrow('The program has ended')
})

test('a calibration fails if the device has not answered after 10 s; once accepted, it has no time limit', async () => {
  const { clock, behavior, cancelCalibration, tell } = connect()
  const calibrating = { supportsSpindownCalibration: true, isCalibrating: true }
  await behavior.requestCalibration()
  tell(calibrating)
  clock.pass(9999)
  expect(behavior.isCalibrating).toBe(true)
  clock.pass(1)
  expect(behavior).toMatchObject({ isCalibrating: false, spindownCalibrationResult: { successful: false } })
  expect(cancelCalibration.mock.calls).toEqual([['a']])

  await behavior.requestCalibration()
  tell({ ...calibrating, isCalibrationReady: true })
  tell(calibrating)
  clock.pass(10_000)
  expect(behavior).toMatchObject({ isCalibrating: true, spindownCalibrationResult: undefined })
  expect(cancelCalibration).toHaveBeenCalledOnce()
})

test('ANT+ devices support their own kinds of calibration, and no tilt', async () => {
  const session = { requestSpindown: vi.fn(done), requestZeroCalibration: vi.fn(done) }
  const calibrated = [true, false].map(async (supportsSpindownCalibration, number) => {
    const id = `ant:17:${number}`
    const ant = new NativeAntDevice(id, session as Partial<NativeSessionAntModule> as NativeSessionAntModule, new TestClock(), () => {})
    ant.applySnapshot({ id, generation: 1, deviceType: 17, deviceNumber: number, supportsSpindownCalibration })
    const behavior = new NativeSnapshotBehavior(ant.behaviorSource, new TaggedLogger('', { log() {} }))
    behavior.init({ clock: new TestClock() } as Partial<BehaviorDevice> as BehaviorDevice)
    await behavior.requestCalibration()
    await expect(behavior.setTargetTilt(5)).rejects.toThrow('ANT tilt control is not supported')
  })
  await Promise.all(calibrated)
  expect({
    requestSpindownCalls: session.requestSpindown.mock.calls,
    requestZeroCalibrationCalls: session.requestZeroCalibration.mock.calls,
  }).toEqual({ requestSpindownCalls: [['ant:17:0']], requestZeroCalibrationCalls: [['ant:17:1']] })
})

test('a Bluetooth device is logged when it connects, and again when its name changes', () => {
  const { behavior, device, logged, tell } = connect()
  tell({ networkType: 'bluetooth' })
  runInAction(() => (device.isConnected = true))
  tell({ networkType: 'bluetooth' })
  runInAction(() => (device.name = 'Mine'))
  behavior.dispose()
  runInAction(() => (device.name = 'Nobody hears this'))
  expect(logged.mock.calls.map(([line]) => String(line).split(', ')[0])).toEqual([
    'deviceInformation: name:Trainer',
    'deviceInformation: name:Mine',
  ])
})
