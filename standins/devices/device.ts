import type { DeviceKind, Load, Readings } from './link'
import type { Ride, Rider } from './rider'

/** What devices have in common. */
export interface World {
  rider: Rider
  /** Trainers refuse commands, and ANT+ power meters to be set to zero. */
  refuses: boolean
  /** Trainers do what they're told, but answer nothing. */
  isMute: boolean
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

/** What a trainer was asked for. */
export interface TrainerCommand {
  text: string
  load?: Load
}

/** Does what a trainer was asked for, unless it makes no sense or trainers refuse. Answers whether it did. */
export function carryOut(world: World, trainer: string, command: TrainerCommand | undefined, bytes: Buffer): boolean {
  const text = command?.text ?? `command ${bytes.toString('hex')}`
  const isDone = command !== undefined && !world.refuses
  world.report(trainer, isDone ? text : `refuses ${text}`)
  if (isDone && command.load) world.rider.load = command.load
  return isDone
}
