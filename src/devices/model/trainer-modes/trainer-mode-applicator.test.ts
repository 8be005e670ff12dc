import { observable, runInAction } from 'mobx'
import { expect, test } from 'vitest'
import { TestClock } from '../../../core/clock'
import { TrainerMode } from '../../../enums/devices'
import { DeviceConnectionStatus as Status } from '../../states'
import { DeviceDiscoveryModel } from '../device-discovery-model'
import { found, logger } from '../test-device'
import { TrainerModeApplicator } from './trainer-mode-applicator'
import { TrainerModeConfigurationSession } from './trainer-mode-configuration-session'

const { Erg, Resistance } = TrainerMode
const minute = 60_000

async function hold({ watts = null as number | null } = {}) {
  const clock = new TestClock()
  const registry = new DeviceDiscoveryModel(logger, { onDeviceDiscovered: async () => {} })
  const minimumErg = { isMinimumErgModeActive: false, minimumErgModePower: 25 as const, startMonitoring() {}, stopMonitoring() {} }
  const stored = { isEnabled: false, find: async () => null, set: async () => {} }
  const session = new TrainerModeConfigurationSession(stored, minimumErg, clock, logger)
  if (watts !== null) session.setWorkoutTrainerModeToErg(watts)
  const rider = observable({ heartRate: null as number | null, power: null, cadence: 90 as number | null })
  const sent: [value: number, at: number][] = []
  const commands = {
    setDeviceTrainerMode: async (_id: string, { targetWatts, scale }: { targetWatts?: number; scale?: number }) =>
      void sent.push([targetWatts ?? scale!, clock.now() / 1000]),
  }
  registry.register(new TrainerModeApplicator(registry, commands, session, rider, clock, logger))
  const trainer = found('trainer', { SupportedModes: [Erg, Resistance], DefaultErgPower: 100 })
  await registry.deviceDiscovered(trainer)
  /** Returns the commands that the trainer has received since the last call. */
  const take = async () => {
    // Wait until the trainer has accepted each command.
    await Promise.resolve()
    return sent.splice(0)
  }
  const pass = async (milliseconds: number) => {
    for (let passed = 0; passed < milliseconds; passed += 500) {
      clock.pass(500)
      await Promise.resolve()
      await Promise.resolve()
    }
  }
  const pedal = (cadence: number) => runInAction(() => (rider.cadence = cadence))
  return { registry, session, trainer, take, pass, pedal }
}

test('the first command to a trainer that is found during a workout is the current target', async () => {
  const { session, take, pass } = await hold({ watts: 200 })
  expect(await take()).toEqual([[200, 0]])
  await pass(1000)
  session.setWorkoutTrainerModeToErg(210)
  expect(await take()).toEqual([[210, 1]])
  await pass(19_000)
  expect(await take()).toEqual([
    [210, 10.5],
    [210, 20],
  ])
})

test('without a workout a new setting is sent three more times', async () => {
  const { session, trainer, take, pass } = await hold()
  const rider = session.getUserConfiguration(trainer)!
  await pass(10_000)
  rider.useMode(Resistance)
  await pass(minute)
  expect(await take()).toEqual([[100, 0], [100, 9.5], ...[10, 19.5, 29, 38.5].map((at) => [0.3, at])])
})

test('a trainer receives no target while it is disconnected or calibrating, and the current one at once afterwards', async () => {
  const { session, trainer, registry, take, pass } = await hold({ watts: 200 })
  await take()
  const calibrate = (isCalibrating: boolean) => trainer.calibration!.isCalibratingChanged(isCalibrating)
  const lose = (isLost: boolean) => {
    if (isLost) return registry.deviceLost('trainer')
    trainer.stateChanged(Status.Connected)
    return registry.deviceDiscovered(trainer)
  }
  for (const interrupt of [calibrate, lose]) {
    await interrupt(true)
    session.setWorkoutTrainerModeToErg(210)
    await pass(20_000)
    expect(await take()).toEqual([])
    session.setWorkoutTrainerModeToErg(220)
    await interrupt(false)
    expect(await take()).toEqual([[220, expect.any(Number)]])
  }
})

test('five minutes after the last pedalling, commands stop until the rider pedals again', async () => {
  const { registry, trainer, take, pass, pedal } = await hold({ watts: 200 })
  pedal(0)
  await pass(4 * minute)
  registry.deviceLost('trainer')
  await pass(10 * minute)
  trainer.stateChanged(Status.Connected)
  await registry.deviceDiscovered(trainer)
  await take()
  await pass(30_000)
  expect(await take()).toHaveLength(3)
  await pass(minute)
  await take()
  await pass(minute)
  expect(await take()).toEqual([])
  pedal(60)
  expect(await take()).toHaveLength(1)
})

test('nothing is sent to a trainer that was removed', async () => {
  const { registry, session, take, pass } = await hold({ watts: 200 })
  await take()
  registry.removeDevice('trainer')
  session.setWorkoutTrainerModeToErg(210)
  await pass(20_000)
  expect(await take()).toEqual([])
})
