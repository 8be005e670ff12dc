import type { Device } from './device'
import type { AntChannel } from './link'

/** A simulated ANT+ sensor or trainer. It sends a message of eight bytes several times a second. */
export interface AntDevice extends Device {
  readonly road: 'ant'
  /** Id made of the numbers for the kind of device and for this single device, as in "ant-11-12345". */
  readonly id: `ant-${number}-${number}`
  readonly channel: AntChannel
  nextPage(): Buffer
  /** Handles eight bytes that an application has sent to the device. */
  take(page: Buffer): void
}

/** Manufacturer number that the simulated ANT+ devices report: 255 is reserved for devices in development. */
export const manufacturer = 255
