import { commandLineValue } from '../core/command-line'
import { token } from '../core/services'
import type { NodeDbConnection } from '../db/node-connection'
import { MemberRole } from '../enums/member'
import { GlobalSettingKey, globalSettingId } from '../members/global-settings'
import { MemberRoles } from '../members/member'
import type { EmbeddedDeviceOptions, EmbeddedDeviceProcess } from './child-processes/embedded-device-process'

/** Who talks to a member's trainer and sensors: the embedded device service, or programs of the application's own. */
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

/** Runs the device programs of one layer at a time. */
export interface MainDeviceLayer {
  /** Changes nothing when the layer already runs for this member. */
  start(layer: DeviceLayer, memberId: number): void
  /** Completes when everything has ended. Never fails. */
  stop(): Promise<void>
  /** Stops the embedded device service only, without waiting. */
  stopWebSocketProcess(): void
}

export const MainDeviceLayer = token<MainDeviceLayer>('MainDeviceLayer')

/** Serves every member by the embedded device service, as long as the application has no device programs of its own. */
export class EmbeddedServiceLayer implements MainDeviceLayer {
  #memberId: number | undefined

  constructor(
    private readonly service: Pick<EmbeddedDeviceProcess, 'isStarted' | 'start' | 'stop'>,
    private readonly optionsFor: (memberId: number) => EmbeddedDeviceOptions,
  ) {}

  start(_layer: DeviceLayer, memberId: number) {
    if (this.#memberId === memberId && this.service.isStarted) return
    this.#memberId = memberId
    this.service.start(this.optionsFor(memberId))
  }

  stop() {
    return this.service.stop()
  }

  stopWebSocketProcess() {
    void this.service.stop()
  }
}

/** The database answers at once, so that nobody signs out between the choice of a layer and its start. */
export const deviceOptionsFor =
  (connection: Pick<NodeDbConnection, 'db'>) =>
  (memberId: number): EmbeddedDeviceOptions => ({
    disableBluetooth: isBluetoothDisabled(connection, memberId),
    disableAntDongleDetection: false,
    pipedDeviceNetworks: commandLineValue('pipe'),
  })

/** The setting's row is the flag; what it holds doesn't matter. */
function isBluetoothDisabled(connection: Pick<NodeDbConnection, 'db'>, memberId: number): boolean {
  try {
    const id = globalSettingId(memberId, GlobalSettingKey.DisableBluetooth)
    return connection.db.prepare('SELECT 1 FROM GlobalSetting WHERE id = ?').get(id) !== undefined
  } catch (error) {
    console.error('Bluetooth stays on, because its setting could not be read:', error)
    return false
  }
}
