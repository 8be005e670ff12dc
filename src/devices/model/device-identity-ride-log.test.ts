/*
 * Checks that a published ride start logs the device layer first and then the identity lines of
 * the devices, until the function returned by `init` is called.
 */
import { expect, test } from 'vitest'
import { MessageBus } from '../../core/bus/message-bus'
import { MessageType } from '../../core/bus/message-type'
import { TaggedLogger } from '../../core/logging/tagged-logger'
import { DeviceLayer } from '../transports/layer'
import { DeviceIdentityRideLog } from './device-identity-ride-log'
import { DeviceViewModel } from './device-view-model'
import { behavior, found, testDevice } from './test-device'

test('the log of each ride begins with the connected devices', () => {
  const bus = new MessageBus()
  const lines: unknown[] = []
  // Replaces `log` on the instance, so that the lines can be compared as plain strings.
  const log = Object.assign(new TaggedLogger('', { log: () => {} }), { log: (line: string) => lines.push(line) })
  const { device } = testDevice(behavior({ identityLogLine: 'Trainer 2.1' }))
  const rideLog = new DeviceIdentityRideLog(bus, { discoveredDevices: [found('a'), new DeviceViewModel(device)] as any }, log)
  const stop = rideLog.init()
  rideLog.setDeviceLayer(DeviceLayer.V2)
  void bus.publish({ type: MessageType.RideStarted, workoutRecordId: '1' })
  stop()
  // This ride must add nothing, or the expected lines would appear twice. Nothing is awaited, so
  // the handler has to run within `publish`.
  void bus.publish({ type: MessageType.RideStarted, workoutRecordId: '2' })
  expect(lines).toEqual(['device layer selection: V2', 'Trainer 2.1'])
})
