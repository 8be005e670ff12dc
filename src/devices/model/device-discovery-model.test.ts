import { DateTime } from 'luxon'
import { autorun } from 'mobx'
import { expect, test, vi } from 'vitest'
import { PowerMatchMode } from '../../enums/devices'
import { DeviceImplementation, DeviceConnectionStatus as Status } from '../states'
import { DeviceDiscoveryModel } from './device-discovery-model'
import type { DeviceViewModel } from './device-view-model'
import { found, logger } from './test-device'

const sensor = { IsTrainerDevice: false, IsCalibrationSupported: false }

async function modelWith(...devices: DeviceViewModel[]) {
  const model = new DeviceDiscoveryModel(logger, { onDeviceDiscovered: async () => {} })
  for (const device of devices) await model.deviceDiscovered(device)
  return model
}

const idsIn = (model: DeviceDiscoveryModel) => ({
  discovered: model.discoveredDevices.map(({ id }) => id),
  known: [...model.discoveredAndLostDevices.keys()],
})

test('a lost device counts as interrupted if the rider wants it connected, and comes back as the same object', async () => {
  const trainer = found('trainer')
  const strap = found('strap', { ...sensor, State: Status.Disconnected })
  const model = await modelWith(trainer, strap)
  const connected: boolean[] = []
  const stop = autorun(() => connected.push(model.isDeviceDiscoveredAndConnected('trainer')))
  for (const id of ['trainer', 'strap', 'unknown']) model.deviceLost(id)
  expect({ trainerState: trainer.state, strapState: strap.state }).toEqual({
    trainerState: Status.Interrupted,
    strapState: Status.Disconnected,
  })
  expect(idsIn(model)).toEqual({ discovered: [], known: ['trainer', 'strap'] })
  await model.deviceDiscovered(found('trainer'))
  trainer.stateChanged(Status.Connected)
  stop()
  expect(connected).toEqual([true, false, true])
  expect([model.getDevice('trainer'), model.discoveredDevices[0]]).toEqual([trainer, trainer])
})

test('a device is listed once its name is loaded, only once if reported again, and not at all if lost or removed meanwhile', async () => {
  const waiting: (() => void)[] = []
  const model = new DeviceDiscoveryModel(logger, { onDeviceDiscovered: () => new Promise((resolve) => waiting.push(resolve)) })
  const first = found('a')
  const lost = found('lost')
  const removed = found('removed')
  const ended = vi.fn()
  removed.registerDisposer(ended)
  const reports = [first, found('a'), lost, removed].map((device) => model.deviceDiscovered(device))
  model.deviceLost('lost')
  model.removeDevice('removed')
  expect(idsIn(model)).toEqual({ discovered: [], known: [] })
  for (const resolve of waiting) resolve()
  await Promise.all(reports)
  expect(idsIn(model)).toEqual({ discovered: ['a'], known: ['a'] })
  expect(model.getDevice('a')).toBe(first)
  expect(ended).toHaveBeenCalledOnce()
})

test('removing devices disposes them and their observers; connected ones stay if only disconnected ones are removed', async () => {
  const devices = [found('on'), found('off', { State: Status.Disconnected }), found('lost', { State: Status.Disconnected })]
  const ended = vi.fn()
  for (const device of devices) device.registerDisposer(() => ended(device.id))
  const model = await modelWith(...devices)
  model.deviceLost('lost')
  model.removeDevices('disconnected-like')
  expect(idsIn(model)).toEqual({ discovered: ['on'], known: ['on'] })
  model.removeDevices('all')
  expect(idsIn(model)).toEqual({ discovered: [], known: [] })
  expect(ended.mock.calls.flat()).toEqual(['off', 'lost', 'on'])
  expect(devices[0]!.state).toBe(Status.Interrupted)
})

test('the list tells what the connected devices measure together', async () => {
  const trainer = found('trainer', { TrainerTimeOffset: 2, IsCalibrationSupported: true })
  const meter = found('meter', { ...sensor, SpeedSupported: false })
  const off = found('off', { ...sensor, State: Status.Disconnected, HeartRateSupported: true })
  const model = await modelWith(trainer, meter, off)
  const first = {
    lastActiveTrainer: trainer,
    trainerWithPowerMatch: trainer,
    trainerUpTimeOffset: 2,
    numberOfConnectedDevices: 2,
    hasTrainerDeviceConnected: true,
    hasPowerMeterDeviceConnected: true,
    hasHeartRateDeviceConnected: false,
    lowestBatteryLevelOfConnectedDevices: 1,
    allDevicesCalibrated: false,
  }
  expect(model).toMatchObject(first)
  trainer.batteryLevelChanged(0)
  meter.batteryLevelChanged(0.2)
  off.batteryLevelChanged(0.05)
  trainer.updateLastCalibration(null, DateTime.now())
  trainer.powerMatchChanged(PowerMatchMode.Disable)
  expect(model).toMatchObject({ lowestBatteryLevelOfConnectedDevices: 0.2, allDevicesCalibrated: true, trainerWithPowerMatch: undefined })
  trainer.stateChanged(Status.Disconnected)
  meter.useCadenceOnlyChanged(true)
  expect(model).toMatchObject({
    lastActiveTrainer: trainer,
    hasTrainerDeviceConnected: false,
    hasPowerDeviceConnected: false,
    hasCadenceDeviceConnected: true,
    hasSpeedDeviceConnected: false,
  })
})

test('an action runs once for each matching device, and again for a new object after the old one was removed', async () => {
  const model = await modelWith(found('trainer'), found('meter', sensor))
  const execute = vi.fn((_device: DeviceViewModel) => {})
  model.register({ canExecute: () => true, execute: () => Promise.reject(new Error('Fails')) })
  model.register({ canExecute: (device) => device.isTrainer, execute })
  await model.deviceDiscovered(found('second'))
  model.deviceLost('trainer')
  await model.deviceDiscovered(model.getDevice('trainer')!)
  model.removeDevice('trainer')
  await model.deviceDiscovered(found('trainer'))
  expect(execute.mock.calls.map(([{ id }]) => id)).toEqual(['trainer', 'second', 'trainer'])
})

test.each([
  [DeviceImplementation.Native, 1],
  [DeviceImplementation.InApp, 0],
])('with the implementation %s, a device that gains an ability later starts %i more actions', async (layer, times) => {
  const device = found('a', { ZeroCalibrationSupported: false })
  const model = await modelWith(device)
  model.setDeviceLayer(layer)
  const execute = vi.fn()
  model.register({ canExecute: ({ isTrainer, antModelId }) => isTrainer && antModelId !== null, execute })
  device.antModelIdChanged(1)
  device.antModelIdChanged(2)
  expect(execute).toHaveBeenCalledTimes(times)
})
