import type { Device } from './device'
import type { AntChannel } from './link'

/** A sensor that sends a page of eight bytes in each period of its channel. */
export interface AntDevice extends Device {
  readonly road: 'ant'
  /** Its type and number. */
  readonly id: `ant-${number}-${number}`
  readonly channel: AntChannel
  nextPage(): Buffer
  /** Gets a page that it has acknowledged. */
  take(page: Buffer): void
}

/** The number in the pages that name a maker: that of devices in development. */
export const manufacturer = 255
