import { observable } from 'mobx'
import { vi } from 'vitest'
import { TestClock } from '../../core/clock'
import { TaggedLogger } from '../../core/logging/tagged-logger'
import { SensorType } from '../../enums/devices'
import type { DeviceBehavior } from '../protocols/behavior'
import { TestDevice } from '../protocols/ble/test-device'
import { CompositeDevice } from './composite-device'

export { found, record } from './test-record'

// Creates devices for the tests of this folder. Each test sets what they can do and measure.

export const logger = new TaggedLogger('', { log: () => {} })

/** Simulates the protocol of a device that accepts every command. Tests change its values inside a MobX action. */
export const behavior = (abilities: Partial<DeviceBehavior> = {}) => {
  const done = async () => {}
  const commands = { setTrainerMode: vi.fn(done), requestCalibration: vi.fn(done), cancelCalibration: vi.fn(done) }
  return observable(
    { name: 'Test', sensorType: SensorType.Trainer, init: vi.fn(), dispose: vi.fn(), ...commands, ...abilities },
    {},
    { deep: false },
  )
}

/** Returns a simulated device that is connected over Bluetooth. */
export function testDevice(...behaviors: DeviceBehavior[]) {
  const clock = new TestClock()
  const device = new CompositeDevice(logger, clock)
  const { ble: peripheral } = new TestDevice('Trainer', {})
  device.setBle(peripheral)
  for (const one of behaviors) device.addBleBehavior(one)
  return { clock, device, peripheral }
}
