import { fork } from 'node:child_process'
import { once } from 'node:events'
import { dirname } from 'node:path'
import { programPath } from '../../src/platform/programs'
import { companions } from '../../standins/companions'
import { writeSessionProgram } from '../../standins/device-session/executable'

/**
 * Starts the simulated devices, unless another program has done so. Environment variables that are already set stay unchanged, as with
 * `npm start`.
 */
export async function startSimulatedRadios() {
  const devices = fork(programPath('standin-devices'), { stdio: ['ignore', 'ignore', 'ignore', 'ipc'] })
  await Promise.race([once(devices, 'message'), once(devices, 'exit')])
  process.once('exit', () => devices.kill())
  reachSimulatedDevices(companions.devices)
}

/** Sets environment variables, so that radios and device programs loaded from now on use the simulated devices on this port. */
export function reachSimulatedDevices(port: number) {
  process.env.GF_SIMULATOR = `${port}`
  process.env.GF_RADIO ??= programPath('standin-radio')
  process.env.GF_DEVICE_SERVICE ??= programPath('standin-device-service')
  process.env.GF_BLE_NATIVE_BINARY ??= writeSessionProgram(dirname(programPath('main')))
}
