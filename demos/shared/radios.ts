import { fork } from 'node:child_process'
import { once } from 'node:events'
import { dirname } from 'node:path'
import { programPath } from '../../src/platform/programs'
import { companions } from '../../standins/companions'
import { writeSessionProgram } from '../../standins/device-session/executable'

/** The simulated rider with all devices, unless another program has started them. As with `npm start`, variables that are set stay. */
export async function startSimulatedRadios() {
  const devices = fork(programPath('standin-devices'), { stdio: ['ignore', 'ignore', 'ignore', 'ipc'] })
  await Promise.race([once(devices, 'message'), once(devices, 'exit')])
  process.once('exit', () => devices.kill())
  reachSimulatedDevices(companions.devices)
}

/** Radios and device programs that are loaded from now on reach the simulated devices on a port. */
export function reachSimulatedDevices(port: number) {
  process.env.GF_SIMULATOR = `${port}`
  process.env.GF_RADIO ??= programPath('standin-radio')
  process.env.GF_DEVICE_SERVICE ??= programPath('standin-device-service')
  process.env.GF_BLE_NATIVE_BINARY ??= writeSessionProgram(dirname(programPath('main')))
}
