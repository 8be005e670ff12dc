import { expect, test, vi } from 'vitest'
import { TestClock } from '../../core/clock'
import { TaggedLogger } from '../../core/logging/tagged-logger'
import { SensorType, TrainerMode } from '../../enums/devices'
import { TestDevice } from '../protocols/ble/test-device'
import { NativeAntDevice } from '../transports/native/ant-device'
import type { NativeSessionAntModule } from '../transports/native/ant-module'
import { NativeBleDevice } from '../transports/native/ble-device'
import type { NativeSessionModule } from '../transports/native/session-module'
import { CompositeDeviceFactory } from './composite-factories'

const { Erg, Resistance } = TrainerMode
const clock = new TestClock()
const factory = new CompositeDeviceFactory({ makeTaggedLogger: (tag) => new TaggedLogger(tag, { log: () => {} }) }, clock)

test('a peripheral with several protocols becomes one device, and an unknown peripheral becomes none', () => {
  const device = factory.createFromBLEDevice(new TestDevice('Trainer', { HeartRate: [], CyclingPower: [], FitnessMachine: [] }).ble)
  expect(device).toMatchObject({ id: 'Trainer', sensorType: SensorType.Trainer, supportedTrainerModes: [Erg, Resistance] })
  expect(factory.createFromBLEDevice(new TestDevice('Lamp', {}).ble)).toBeUndefined()
})

test('a device of the session program is created as soon as the program reports its abilities', () => {
  const peripheral = new NativeBleDevice('a', {} as NativeSessionModule, clock)
  const snapshots = [
    undefined,
    { behaviorCount: 0, sensorType: 'none' },
    { behaviorCount: 1, sensorType: 'none' },
    { sensorType: 'heartRate' },
  ]
  const devices = snapshots.map((snapshot) => {
    if (snapshot) peripheral.applySnapshot({ id: 'a', heartRate: 80, ...snapshot })
    return factory.createFromBLEDevice(peripheral)?.heartRate
  })
  expect(devices).toEqual([undefined, undefined, 80, 80])
})

test('an ANT+ device of the session program reports its maker, and receives the rider’s weight and wheel', () => {
  const setUserConfig = vi.fn(async () => {})
  const ant = new NativeAntDevice(
    'ant:17:5',
    { setUserConfig } as Partial<NativeSessionAntModule> as NativeSessionAntModule,
    clock,
    () => {},
  )
  expect(factory.createFromANTDevice(ant)).toBeUndefined()
  const about = { generation: 1, deviceType: 17, deviceNumber: 5, manufacturerId: 89, signalStrength: -60 }
  ant.applySnapshot({ id: 'ant:17:5', sensorType: 'trainer', behaviorCount: 0, ...about })
  const device = factory.createFromANTDevice(ant)!
  device.setRiderWeight(80)
  expect(device).toMatchObject({ id: 'ant:17:5', antManufacturerId: 89, signalStrength: -60, sensorType: SensorType.Trainer })
  expect(setUserConfig.mock.calls).toEqual([
    ['ant:17:5', 2.096, 75],
    ['ant:17:5', 2.096, 80],
  ])
})
