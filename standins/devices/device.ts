import type { DeviceKind, Load, Readings } from './link'
import type { Ride, Rider } from './rider'

/** State that all simulated devices share. */
export interface World {
  rider: Rider
  /** True when trainers refuse commands, and ANT+ power meters refuse to set their zero offset. */
  refuses: boolean
  /** True when trainers carry out commands but send no answers. */
  isMute: boolean
  /** Shows the developer what a device was asked to do. */
  report(device: string, text: string): void
}

export interface Device {
  /** Unique id by which programs know the device. */
  readonly id: string
  /** The single word by which a developer switches the device on and off. */
  readonly name: string
  readonly kind: DeviceKind
  /** Values that the device measures of this ride. */
  readings(ride: Ride): Readings
  /** Makes a trainer refuse commands from now on. Other devices don't have this method. */
  refuse?(): void
}

/** A command to a trainer, decoded. */
export interface TrainerCommand {
  text: string
  load?: Load
}

/** Carries out a trainer's command, unless it's invalid or trainers refuse commands. Returns whether it was carried out. */
export function carryOut(world: World, trainer: string, command: TrainerCommand | undefined, bytes: Buffer): boolean {
  const text = command?.text ?? `command ${bytes.toString('hex')}`
  const isDone = command !== undefined && !world.refuses
  world.report(trainer, isDone ? text : `refuses ${text}`)
  if (isDone && command.load) world.rider.load = command.load
  return isDone
}
