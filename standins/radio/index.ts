/*
 * The radios of a computer beside the simulated rider. A development build loads this module in place of the real ones when
 * GF_RADIO names it, as `npm start` does: by the address of `dist/node/standin-radio.js`, or of this file where TypeScript is
 * understood. The devices answer on the port that GF_SIMULATOR names. They may start later and end earlier than whoever loads
 * this: without them Bluetooth is switched off, and no stick is plugged in.
 *
 *     const radio: SimulatedRadio = await import(process.env.GF_RADIO)
 *     const noble = new Noble(radio.bluetoothBindings())
 *     const usb = radio.usbPorts()
 *     const { SerialPort } = radio.serialPorts()
 *
 * `Noble` is the default export of '@stoprocent/noble/lib/noble.js': the package's main file opens an adapter at once.
 *
 * `usb` takes the place of the export `usb` of the package 'usb'. Real sticks and this one have these habits:
 * - Interface 0 has the bulk endpoint 1 for both directions. On Linux it can be claimed only after `detachKernelDriver(0)`.
 * - `transferIn(1, 64)` answers with several frames or a part of one, and fails after a second in which nothing came.
 * - Commands between a reset and the start-up message are lost.
 * - A closed channel can be unassigned, or assigned anew, after its event EVENT_CHANNEL_CLOSED only.
 * - Beside a channel that was opened by OPEN_RX_SCAN no other can be open.
 * - A channel sends one acknowledged page at a time: the next is refused until the event for the one before has come.
 *
 * `SerialPort` takes the place of the package 'serialport'. While Bluetooth is on, `SerialPort.list()` names the port of a Bluetooth
 * dongle, by its manufacturer "Bluegiga" and its vendor id "2458". Of the package's streams it has `open`, `isOpen`, `write`, `close`
 * and their events; settings such as the speed change nothing. Habits of the dongle:
 * - It stops scanning when it's told to connect, and goes on trying until the device is heard or END_PROCEDURE comes.
 * - It takes three connections. Of each, it carries out one procedure at a time and refuses others until that is completed.
 * - A value that was read completes its procedure without another event.
 */
import { SimulatedAdapter } from './bluetooth'
import { type SerialPorts, simulatedPorts } from './serial'
import { SimulatedUsb, type Usb } from './usb'

export type { SerialPort, SerialPorts } from './serial'
export type { Usb, UsbDevice } from './usb'

/** Simulated radios. Each function accepts the port of the simulated devices, for tests that start their own. */
export interface SimulatedRadio {
  /** Returns a Bluetooth adapter for the constructor of the library's class. */
  bluetoothBindings(port?: number): unknown
  usbPorts(port?: number): Usb & { close(): void }
  serialPorts(port?: number): SerialPorts
}

export const bluetoothBindings = (port?: number) => new SimulatedAdapter(port)
export const usbPorts = (port?: number) => new SimulatedUsb(port)
export const serialPorts = (port?: number) => simulatedPorts(port)
