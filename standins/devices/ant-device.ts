import type { Device } from './device'
import type { AntChannel } from './link'

/** An ANT+ sensor, which sends a page of eight bytes in each period of its channel. */
export interface AntDevice extends Device {
  readonly road: 'ant'
  /** Device type and device number, as in "ant-11-12345". */
  readonly id: `ant-${number}-${number}`
  readonly channel: AntChannel
  nextPage(): Buffer
  /** Receives a page that the sensor has acknowledged. */
  take(page: Buffer): void
}

/** Manufacturer number in the pages about a device: 255 is reserved for devices in development. */
export const manufacturer = 255
