/*
 * The radios of a computer beside the simulated rider. A development build loads this module in place of the real ones
 * when GF_RADIO names it: `dist/node/standin-radio.js`, or this file where TypeScript is understood. The devices answer on
 * the port that GF_SIMULATOR names. They may start later and end earlier than whoever loads this; the radios are off meanwhile.
 *
 * Bluetooth:  const { bluetoothBindings } = await import(process.env.GF_RADIO)
 *             const noble = new Noble(bluetoothBindings())
 *
 * `Noble` is the default export of '@stoprocent/noble/lib/noble', as the package's main file opens an adapter at once.
 */
import { SimulatedAdapter } from './bluetooth'

export interface SimulatedRadio {
  /** A Bluetooth adapter for the constructor of the library's class. The port is that of the devices. */
  bluetoothBindings(port?: number): SimulatedAdapter
}

export const bluetoothBindings: SimulatedRadio['bluetoothBindings'] = (port) => new SimulatedAdapter(port)
