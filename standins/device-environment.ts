import { join, resolve } from 'node:path'
import { pathToFileURL } from 'node:url'
import { writeSessionProgram } from './device-session/executable'

/**
 * Environment variables that make an application use the simulated devices on this port in place of real ones. `programs` is the folder of
 * the built programs.
 */
export const deviceEnvironment = (programs: string, port: number) => ({
  GF_DEVICES: 'V2',
  GF_SIMULATOR: `${port}`,
  GF_RADIO: pathToFileURL(join(programs, 'standin-radio.js')).href,
  GF_DEVICE_SERVICE: resolve(programs, 'standin-device-service.js'),
  GF_BLE_NATIVE_BINARY: writeSessionProgram(resolve(programs)),
})
