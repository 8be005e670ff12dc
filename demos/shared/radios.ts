import { fork } from 'node:child_process'
import { once } from 'node:events'
import { programPath } from '../../src/platform/programs'
import { companions } from '../../standins/companions'

/** The simulated rider with all devices, unless another program has started them. As with `npm start`, variables that are set stay. */
export async function startSimulatedRadios() {
  const devices = fork(programPath('standin-devices'), { stdio: ['ignore', 'ignore', 'ignore', 'ipc'] })
  await Promise.race([once(devices, 'message'), once(devices, 'exit')])
  process.once('exit', () => devices.kill())
  process.env.GF_SIMULATOR ??= `${companions.devices}`
  process.env.GF_RADIO ??= programPath('standin-radio')
  process.env.GF_DEVICE_SERVICE ??= programPath('standin-device-service')
}
