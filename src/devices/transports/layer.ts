import { MemberRole } from '../../enums/member'
import { MemberRoles } from '../../members/member'

/** Who talks to a member's trainer and sensors: the embedded device service, the native session program, or programs of ours. */
export enum DeviceLayer {
  Websocket = 'Websocket',
  V1 = 'V1',
  V2 = 'V2',
  NativeSession = 'NativeSession',
}

/** The newer layers are tried out by members with a role, and don't exist on Linux. */
export function selectDeviceLayer(roles: readonly string[], platform: string): DeviceLayer {
  const isWindows = platform === 'win32'
  const isWindowsOrMac = isWindows || platform === 'darwin'
  const member = new MemberRoles(roles)
  if (isWindowsOrMac && member.has(MemberRole.NativeSessionDevices)) return DeviceLayer.NativeSession
  if (isWindows && member.has(MemberRole.InAppDevicesV2)) return DeviceLayer.V2
  if (isWindowsOrMac && member.has(MemberRole.InAppDevices)) return DeviceLayer.V1
  return DeviceLayer.Websocket
}

/** The programs that we don't build, as far as this installation has them. */
export type OutsidePrograms = Partial<Record<DeviceLayer.Websocket | DeviceLayer.NativeSession, string>>

/** Our own programs take the place of one that is missing: nobody who owns a trainer finds an empty list. */
function availableDeviceLayer(wanted: DeviceLayer, programs: OutsidePrograms): DeviceLayer {
  const needsProgram = wanted === DeviceLayer.Websocket || wanted === DeviceLayer.NativeSession
  return needsProgram && !programs[wanted] ? DeviceLayer.V2 : wanted
}

/** Development builds may try another layer than the member's: `GF_DEVICES` names it. */
export const chooseDeviceLayer =
  (programs: OutsidePrograms, platform: string, named?: string) =>
  (roles: readonly string[]): DeviceLayer =>
    availableDeviceLayer(Object.values(DeviceLayer).find((layer) => layer === named) ?? selectDeviceLayer(roles, platform), programs)
