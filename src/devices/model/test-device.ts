import { observable } from 'mobx'
import { vi } from 'vitest'
import { TestClock } from '../../core/clock'
import { TaggedLogger } from '../../core/logging/tagged-logger'
import { SensorType } from '../../enums/devices'
import type { DeviceBehavior } from '../protocols/behavior'
import { TestDevice } from '../protocols/ble/test-device'
import { CompositeDevice } from './composite-device'

export { found, record } from './test-record'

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
