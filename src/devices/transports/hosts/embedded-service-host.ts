import { commandLineValue } from '../../../core/command-line'
import type { TaggedLogger } from '../../../core/logging/tagged-logger'
import type { NodeDbConnection } from '../../../db/node-connection'
import { GlobalSettingKey, globalSettingId } from '../../../members/global-settings'
import type { EmbeddedDeviceOptions, EmbeddedDeviceProcess } from './children/embedded-device-process'
import type { MakeDeviceHost } from './main-device-layer'

/** Creates the object that runs the embedded device service, a separate program, for a member. */
export const embeddedServiceHost =
  (
    service: Pick<EmbeddedDeviceProcess, 'isStarted' | 'start' | 'stop'>,
    optionsFor: (memberId: number) => EmbeddedDeviceOptions,
  ): MakeDeviceHost =>
  (memberId, previousClosed) => {
    const options = optionsFor(memberId)
    let state: 'waiting' | 'started' | 'closed' = 'waiting'
    const start = () => {
      if (state !== 'waiting') return
      state = 'started'
      service.start(options)
    }
    if (previousClosed) void previousClosed.then(start)
    else start()
    return {
      get hasGivenUp() {
        return state === 'started' && !service.isStarted
      },
      close() {
        state = 'closed'
        return service.stop()
      },
    }
  }

/**
 * Reads the options with which the device service is started for a member. Synchronous, so that the member can't sign
 * out before the start.
 */
export const deviceOptionsFor =
  (connection: Pick<NodeDbConnection, 'db'>, log: TaggedLogger) =>
  (memberId: number): EmbeddedDeviceOptions => ({
    disableBluetooth: isBluetoothDisabled(connection, memberId, log),
    disableAntDongleDetection: false,
    pipedDeviceNetworks: commandLineValue('pipe'),
  })

/** Returns true if the member has switched Bluetooth off. The database has a row for this setting only while it's off. */
function isBluetoothDisabled(connection: Pick<NodeDbConnection, 'db'>, memberId: number, log: TaggedLogger): boolean {
  try {
    const id = globalSettingId(memberId, GlobalSettingKey.DisableBluetooth)
    return connection.db.prepare('SELECT 1 FROM GlobalSetting WHERE id = ?').get(id) !== undefined
  } catch (error) {
    log.log('Bluetooth stays on, because its setting could not be read:', error)
    return false
  }
}
