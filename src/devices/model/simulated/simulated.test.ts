import { observable, runInAction } from 'mobx'
import { expect, test, vi } from 'vitest'
import { TestClock } from '../../../core/clock'
import { SensorType, TrainerMode } from '../../../enums/devices'
import { MemberRole } from '../../../enums/member'
import { WorkoutRecordMlClassificationType as Outcome } from '../../../enums/progression'
import { MemberRoles } from '../../../members/member'
import type { MemberSettingService } from '../../../members/member-settings'
import type { BlePeripheral } from '../../contracts'
import { ConnectionState } from '../../states'
import { CompositeDeviceFactory } from '../composite-factories'
import { logger } from '../test-device'
import { newSimulatedDevice, type SimulatedDeviceConfig, withSensorType } from './config'
import { SimulatedBleDevice } from './device'
import { SimulatedDeviceManager } from './manager'

const { HeartRate, Power, Trainer } = SensorType
const { Erg, Resistance } = TrainerMode

function connected(config: SimulatedDeviceConfig) {
  const clock = new TestClock()
  const peripheral = new SimulatedBleDevice(config, clock)
  const device = new CompositeDeviceFactory({ makeTaggedLogger: () => logger }, clock).createFromBLEDevice(peripheral)!
  void device.connect()
  clock.pass(2000)
  return { clock, device, peripheral }
}

test.each([
  [Outcome.Pass, 200],
  [Outcome.SuperPass, 220],
  [Outcome.Struggle, 182],
  [Outcome.Fail, 160],
])('with the configured outcome %i a simulated trainer reports %i W for a target of 200 W', async (classification, watts) => {
  const { clock, device } = connected({ ...newSimulatedDevice('a', 'Sim'), classification })
  expect({ power: device.power, cadence: device.cadence, sensorType: device.sensorType, isConnected: device.isConnected }).toEqual({
    power: null,
    cadence: 65,
    sensorType: Trainer,
    isConnected: true,
  })
  await device.setTrainerMode({ mode: Erg, targetWatts: 200 })
  await device.setTrainerMode({ mode: Resistance, scale: 0.5 })
  clock.pass(1000)
  expect(device.power).toBe(watts)
})

test('a simulated device shows changes of its configuration, and no values once it is switched off', () => {
  const { clock, device, peripheral } = connected(newSimulatedDevice('a', 'Sim', Power))
  expect({ power: device.power, heartRate: device.heartRate }).toEqual({ power: 200, heartRate: null })
  peripheral.loadConfig({ ...withSensorType(peripheral.config, HeartRate), name: 'Strap', discovered: true })
  clock.pass(1000)
  expect(device).toMatchObject({ name: 'Strap', sensorType: HeartRate, supportsPower: false, power: null, heartRate: 85, isLost: false })
  peripheral.setIsDiscovered(false)
  clock.pass(1000)
  expect(device).toMatchObject({ state: ConnectionState.Disconnected, isLost: true, heartRate: null })
})

test('a calibration ends after two seconds with the configured result, or without any when it is cancelled', async () => {
  const { clock, device, peripheral } = connected(newSimulatedDevice('a', 'Sim', Power))
  await device.requestCalibration()
  await device.cancelCalibration()
  clock.pass(2000)
  expect({ isCalibrating: device.isCalibrating, zeroCalibrationResult: device.zeroCalibrationResult }).toEqual({
    isCalibrating: false,
    zeroCalibrationResult: null,
  })
  for (const successful of [true, false]) {
    peripheral.loadConfig({ ...peripheral.config, zeroCalibrationReportSuccess: successful })
    await device.requestCalibration()
    expect(device.isCalibrating).toBe(true)
    clock.pass(2000)
    expect([device.isCalibrating, device.zeroCalibrationResult]).toMatchObject([false, { successful, data: { offset: -100 } }])
  }
})

test('a member’s simulated devices are restored, but only with the role for them', async () => {
  const state = observable(
    { memberId: 1 as number | null, roles: new MemberRoles([MemberRole.SimulatedDevices]), loaded: false },
    {},
    { deep: false },
  )
  let stored: unknown = [
    { ...newSimulatedDevice('on', 'Sim On'), discovered: true },
    null,
    newSimulatedDevice('off', 'Sim Off'),
    { id: 'half' },
  ]
  const settings = {
    get loaded() {
      return state.loaded
    },
    value: () => stored,
    addOrUpdate: async (_key: string, value: unknown) => void (stored = value),
  } as Partial<MemberSettingService> as MemberSettingService
  const log = vi.spyOn(logger, 'log')
  const manager = new SimulatedDeviceManager(state, settings, new TestClock(), logger)
  const found: string[] = []
  const removed = vi.fn()
  manager.setListener((device: BlePeripheral) => found.push(device.advertisingName!))
  manager.onRemovedDevice = removed
  runInAction(() => (state.loaded = true))
  expect({ splice: found.splice(0), devices: manager.devices.map(({ config }) => config.id) }).toEqual({
    splice: ['Sim On'],
    devices: ['on', 'off'],
  })
  expect(log).toHaveBeenCalledTimes(2)

  const id = await manager.addNewDevice(HeartRate, { discovered: true })
  await manager.removeDevice('on')
  await manager.turnOffDevice(id)
  expect(found).toEqual([expect.stringMatching(/^SimHeartRate#[0-9A-Z]{1,4}$/)])
  expect({ removedCallsCount: removed.mock.calls.length, isAvailable: manager.isAvailable }).toEqual({
    removedCallsCount: 1,
    isAvailable: false,
  })
  expect(stored).toMatchObject([{ id: 'off' }, { id, heartRateToReport: 85, discovered: false }])
  runInAction(() => (state.roles = new MemberRoles([])))
  expect([manager.devices, (stored as []).length]).toEqual([[], 2])
})
