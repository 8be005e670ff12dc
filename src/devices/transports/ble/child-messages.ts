import type { Message, MessageType } from '../../../core/bus/message-type'

// Messages to and from the child process that controls Bluetooth. They have the format of the message bus, so that the main process can
// pass them on unchanged.

/** Commands to the Bluetooth child process. Only `BleStop` ends it. */
export type BleOrder = Message<
  | typeof MessageType.BleChildStart
  | typeof MessageType.BleStop
  | typeof MessageType.BleChildStartScanning
  | typeof MessageType.BleChildStopScanning
  | typeof MessageType.BleChildDeviceConnect
  | typeof MessageType.BleChildDeviceDisconnect
  | typeof MessageType.BleChildDeviceUpdateRssi
  | typeof MessageType.BleChildDeviceDiscoverServicesAndCharacteristics
  | typeof MessageType.BleChildDeviceCharacteristicEnableNotify
  | typeof MessageType.BleChildDeviceCharacteristicRead
  | typeof MessageType.BleChildDeviceCharacteristicWrite
>

export type BleNews = Message<
  | typeof MessageType.BleChildLog
  | typeof MessageType.BleChildStateChange
  | typeof MessageType.BleChildDiscover
  | typeof MessageType.BleChildDeviceOnConnect
  | typeof MessageType.BleChildDeviceOnDisconnect
  | typeof MessageType.BleChildDeviceOnRssiUpdate
  | typeof MessageType.BleChildDeviceOnCharacteristicRead
>

export type BleAnswer = Message<typeof MessageType.Simple | typeof MessageType.BleChildDeviceOnDiscoverServicesAndCharacteristics>

/**
 * A command to the Bluetooth child process. If it has a number, the answer has the same one, and is sent when the
 * command is carried out or has failed.
 */
export interface NumberedOrder {
  readonly order: BleOrder
  readonly number?: number
}

export type FromBleChild =
  | { readonly news: BleNews }
  | { readonly answer: BleAnswer; readonly number: number }
  /** The child process ends now, because its Bluetooth adapter or the system's Bluetooth service is gone, or another adapter is on instead. */
  | { readonly isAdapterGone: true }
