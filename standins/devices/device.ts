import type { DeviceKind, Readings } from './link'
import type { Ride, Rider } from './rider'

/** What devices have in common. */
export interface World {
  rider: Rider
  /** Trainers refuse commands. */
  refuses: boolean
  /** Tells people what a device was asked to do. */
  report(device: string, text: string): void
}

export interface Device {
  /** By which programs know it: no other device has it. */
  readonly id: string
  /** By which people switch it on and off: one word. */
  readonly name: string
  readonly kind: DeviceKind
  /** What it shows of the ride. */
  readings(ride: Ride): Readings
  /** Only trainers: begins to refuse commands. */
  refuse?(): void
}
