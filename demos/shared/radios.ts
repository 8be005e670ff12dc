import { fork } from 'node:child_process'
import { once } from 'node:events'
import { dirname } from 'node:path'
import { programPath } from '../../src/platform/programs'
import { companions } from '../../standins/companions'
import { writeSessionProgram } from '../../standins/device-session/executable'

/**
 * Starts the simulated devices, unless another program has done so, and sets the environment variables that make this process use them.
 * Variables that are already set stay unchanged.
 */
export async function startSimulatedRadios() {
  const devices = fork(programPath('standin-devices'), { stdio: ['ignore', 'ignore', 'ignore', 'ipc'] })
  await Promise.race([once(devices, 'message'), once(devices, 'exit')])
  process.once('exit', () => devices.kill())
  reachSimulatedDevices(companions.devices)
}

/**
 * Sets environment variables that replace this computer's radios with simulated devices on this port. They apply to radio code that is
 * loaded from now on.
 */
export function reachSimulatedDevices(port: number) {
  process.env.GF_SIMULATOR = `${port}`
  process.env.GF_RADIO ??= programPath('standin-radio')
  process.env.GF_DEVICE_SERVICE ??= programPath('standin-device-service')
  process.env.GF_BLE_NATIVE_BINARY ??= writeSessionProgram(dirname(programPath('main')))
}
