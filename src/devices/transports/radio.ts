import { config } from '../../core/config'
import type { SerialPorts } from '../../platform/node/connections'
import type { UsbPorts } from './ant/usb-stick'

/** A module that stands in for the computer's radios. */
export interface Radio {
  /** An adapter for the constructor of the Bluetooth library's class. */
  bluetoothBindings(): unknown
  usbPorts(): UsbPorts
  serialPorts(): SerialPorts
}

/** In a development build `GF_RADIO` may name one. */
export async function loadRadio(): Promise<Radio | undefined> {
  const path = process.env.GF_RADIO
  return path && !config.isRelease ? import(/* @vite-ignore */ path) : undefined
}

/** The radio takes the place of the computer's own ports. */
export const loadSerialPorts = async (): Promise<SerialPorts> => (await loadRadio())?.serialPorts() ?? (await import('serialport'))
