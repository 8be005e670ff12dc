import { MemberRole } from '../../enums/member'
import { MemberRoles } from '../../members/member'

/**
 * The device layer: which programs control trainers and sensors. These are the embedded device service, the native
 * session program, or those of the application itself (V1 and V2).
 */
export enum DeviceLayer {
  Websocket = 'Websocket',
  V1 = 'V1',
  V2 = 'V2',
  NativeSession = 'NativeSession',
}

/** Chooses the device layer by the member's roles. Newer layers are tested by members with a certain role, and don't exist on Linux. */
export function selectDeviceLayer(roles: readonly string[], platform: string): DeviceLayer {
  const isWindows = platform === 'win32'
  const isWindowsOrMac = isWindows || platform === 'darwin'
  const member = new MemberRoles(roles)
  if (isWindowsOrMac && member.has(MemberRole.NativeSessionDevices)) return DeviceLayer.NativeSession
  if (isWindows && member.has(MemberRole.InAppDevicesV2)) return DeviceLayer.V2
  if (isWindowsOrMac && member.has(MemberRole.InAppDevices)) return DeviceLayer.V1
  return DeviceLayer.Websocket
}

/** Paths of the programs that control devices but aren't part of this project, as far as they are installed. */
export type OutsidePrograms = Partial<Record<DeviceLayer.Websocket | DeviceLayer.NativeSession, string>>

/** Returns the wanted device layer, or V2 if the program for it is missing, so that members always find their trainers. */
function availableDeviceLayer(wanted: DeviceLayer, programs: OutsidePrograms): DeviceLayer {
  const needsProgram = wanted === DeviceLayer.Websocket || wanted === DeviceLayer.NativeSession
  return needsProgram && !programs[wanted] ? DeviceLayer.V2 : wanted
}

/**
 * Returns the function that chooses a member's device layer. In development builds the environment variable
 * `GF_DEVICES` can name another one.
 */
export const chooseDeviceLayer =
  (programs: OutsidePrograms, platform: string, named?: string) =>
  (roles: readonly string[]): DeviceLayer =>
    availableDeviceLayer(Object.values(DeviceLayer).find((layer) => layer === named) ?? selectDeviceLayer(roles, platform), programs)
