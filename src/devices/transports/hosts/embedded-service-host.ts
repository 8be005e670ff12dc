import { commandLineValue } from '../../../core/command-line'
import type { TaggedLogger } from '../../../core/logging/tagged-logger'
import type { NodeDbConnection } from '../../../db/node-connection'
import { GlobalSettingKey, globalSettingId } from '../../../members/global-settings'
import type { EmbeddedDeviceOptions, EmbeddedDeviceProcess } from './children/embedded-device-process'
import type { MakeDeviceHost } from './main-device-layer'

/** Creates the host that runs the embedded device service for a member. */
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

/** Reads the service's options for a member. Synchronous, so that the member can't sign out between the choice of a layer and its start. */
export const deviceOptionsFor =
  (connection: Pick<NodeDbConnection, 'db'>, log: TaggedLogger) =>
  (memberId: number): EmbeddedDeviceOptions => ({
    disableBluetooth: isBluetoothDisabled(connection, memberId, log),
    disableAntDongleDetection: false,
    pipedDeviceNetworks: commandLineValue('pipe'),
  })

/** Returns true if the setting has a row in the database; its value doesn't matter. */
function isBluetoothDisabled(connection: Pick<NodeDbConnection, 'db'>, memberId: number, log: TaggedLogger): boolean {
  try {
    const id = globalSettingId(memberId, GlobalSettingKey.DisableBluetooth)
    return connection.db.prepare('SELECT 1 FROM GlobalSetting WHERE id = ?').get(id) !== undefined
  } catch (error) {
    log.log('Bluetooth stays on, because its setting could not be read:', error)
    return false
  }
}
