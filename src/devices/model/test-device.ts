import { observable } from 'mobx'
import { vi } from 'vitest'
import { TestClock } from '../../core/clock'
import { TaggedLogger } from '../../core/logging/tagged-logger'
import { SensorType, TrainerMode } from '../../enums/devices'
import type { DeviceBehavior } from '../protocols/behavior'
import { TestDevice } from '../protocols/ble/test-device'
import { DeviceTransport, NetworkType, DeviceConnectionStatus as Status } from '../states'
import type { ServiceDeviceRecord } from '../transports/service/messages'
import { CompositeDevice } from './composite-device'
import { DeviceViewModel } from './device-view-model'

// Devices for the tests of the model: they measure and can do what the test says.

export const logger = new TaggedLogger('', { log: () => {} })

/** Takes every command. What it says can be changed inside an action. */
export const behavior = (abilities: Partial<DeviceBehavior> = {}) => {
  const done = async () => {}
  const commands = { setTrainerMode: vi.fn(done), requestCalibration: vi.fn(done), cancelCalibration: vi.fn(done) }
  return observable(
    { name: 'Test', sensorType: SensorType.Trainer, init: vi.fn(), dispose: vi.fn(), ...commands, ...abilities },
    {},
    { deep: false },
  )
}

/** Connected over Bluetooth. */
export function testDevice(...behaviors: DeviceBehavior[]) {
  const clock = new TestClock()
  const device = new CompositeDevice(logger, clock)
  const { ble: peripheral } = new TestDevice('Trainer', {})
  device.setBle(peripheral)
  for (const one of behaviors) device.addBleBehavior(one)
  return { clock, device, peripheral }
}

/** As the device service announces it. */
export const record: ServiceDeviceRecord = {
  Id: 'a',
  Name: 'Trainer',
  NetworkType: NetworkType.Dualband,
  ActualNetworkType: DeviceTransport.Ant,
  SensorType: SensorType.Trainer,
  State: Status.Connected,
  PowerSupported: true,
  SpeedSupported: true,
  CadenceSupported: true,
  HeartRateSupported: false,
  IsTrainerDevice: true,
  ZeroCalibrationSupported: true,
  SpindownCalibrationSupported: true,
  TiltSupported: false,
  OptionalCadenceOnly: false,
  OptionalHeartRateOnly: false,
  IsCalibrationSupported: false,
  SpindownCalibrationReadySpeed: 30,
  DefaultErgPower: 100,
  SupportedModes: [TrainerMode.Erg],
  DefaultTestMode: { Mode: TrainerMode.Resistance, Scale: 0.3 },
  TrainerTimeOffset: 2,
  RequiresRiderWeight: true,
  RequiresWheelCircumference: true,
  AntProductIdentificationTimeoutInSeconds: 10,
}

/** A connected trainer of the device service, or what the test makes of it. */
export const found = (id: string, changes: Partial<ServiceDeviceRecord> = {}) => new DeviceViewModel({ ...record, Id: id, ...changes })
