import { expect, test, vi } from 'vitest'
import { DeviceConnectionStatus as Status } from '../states'
import { DeviceDiscoveryModel } from './device-discovery-model'
import { found, logger } from './test-device'
import { TiltAction } from './tilt-action'

test('each trainer that can tilt receives the slope, also one that connects later or refused it once', async () => {
  const registry = new DeviceDiscoveryModel(logger, { onDeviceDiscovered: async () => {} })
  const setTiltPercentage = vi.fn(async () => {}).mockRejectedValueOnce(new Error('busy'))
  const action = new TiltAction(registry, { setTiltPercentage }, logger)
  registry.register(action)
  const late = found('late', { TiltSupported: true, State: Status.Disconnected })
  for (const device of [found('trainer', { TiltSupported: true }), found('flat'), late]) await registry.deviceDiscovered(device)
  action.setTiltPercentage(5)
  action.setTiltPercentage(5)
  late.stateChanged(Status.Connected)
  registry.removeDevice('trainer')
  action.setTiltPercentage(6)
  expect(setTiltPercentage.mock.calls).toEqual([
    ['trainer', 0],
    ['trainer', 5],
    ['late', 5],
    ['late', 6],
  ])
})
