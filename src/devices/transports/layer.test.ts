import { expect, test } from 'vitest'
import { MemberRole } from '../../enums/member'
import { chooseDeviceLayer, DeviceLayer, selectDeviceLayer } from './layer'

const { NativeSessionDevices, InAppDevicesV2, InAppDevices } = MemberRole
const { NativeSession, V2, V1, Websocket } = DeviceLayer

test.each([
  [[], [Websocket, Websocket, Websocket]],
  [[InAppDevices], [V1, V1, Websocket]],
  [
    [InAppDevices, InAppDevicesV2],
    [V2, V1, Websocket],
  ],
  [
    [InAppDevices, InAppDevicesV2, NativeSessionDevices],
    [NativeSession, NativeSession, Websocket],
  ],
])('members with the roles %j have the device layers %j on Windows, macOS and Linux', (roles, layers) => {
  expect(['win32', 'darwin', 'linux'].map((platform) => selectDeviceLayer(roles, platform))).toEqual(layers)
})

test('if the program of a layer is missing, the built-in layer V2 is used, also when another was requested by name', () => {
  const layers = [undefined, NativeSession, V1, 'other'].map((named) => chooseDeviceLayer({ [Websocket]: '/service' }, 'linux', named)([]))
  expect(layers).toEqual([Websocket, V2, V1, Websocket])
})
