import { config } from '../../core/config'
import type { SerialPorts } from '../../platform/node/connections'
import type { UsbPorts } from './ant/usb-stick'

/** Interface of modules that simulate the computer's Bluetooth adapter, USB ports and serial ports for tests and development. */
export interface Radio {
  /** Returns a simulated Bluetooth adapter, to be passed to the constructor of the Bluetooth library's class. */
  bluetoothBindings(): unknown
  usbPorts(): UsbPorts
  serialPorts(): SerialPorts
}

/**
 * Loads the module that simulates the computer's radios. The environment variable `GF_RADIO` names it. Only development
 * builds have one.
 */
export async function loadRadio(): Promise<Radio | undefined> {
  const path = process.env.GF_RADIO
  return path && !config.isRelease ? import(/* @vite-ignore */ path) : undefined
}

/** Returns the computer's serial ports, or simulated ones if `GF_RADIO` is set. */
export const loadSerialPorts = async (): Promise<SerialPorts> => (await loadRadio())?.serialPorts() ?? (await import('serialport'))
