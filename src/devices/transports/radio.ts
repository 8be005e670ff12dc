import { config } from '../../core/config'
import type { SerialPorts } from '../../platform/node/connections'
import type { UsbPorts } from './ant/usb-stick'

/** Interface of modules that simulate the computer's radios. */
export interface Radio {
  /** Returns an adapter for the constructor of the Bluetooth library's class. */
  bluetoothBindings(): unknown
  usbPorts(): UsbPorts
  serialPorts(): SerialPorts
}

/** Loads the simulated radio that `GF_RADIO` names. Only development builds have one. */
export async function loadRadio(): Promise<Radio | undefined> {
  const path = process.env.GF_RADIO
  return path && !config.isRelease ? import(/* @vite-ignore */ path) : undefined
}

/** Returns the computer's serial ports, or those of a simulated radio if there is one. */
export const loadSerialPorts = async (): Promise<SerialPorts> => (await loadRadio())?.serialPorts() ?? (await import('serialport'))
