import type { DeviceKind, Load, Readings } from './link'
import type { Ride, Rider } from './rider'

/** State that all simulated devices share. */
export interface World {
  rider: Rider
  /** True while all simulated trainers refuse commands, and ANT+ power meters refuse to be calibrated. */
  refuses: boolean
  /** True while all simulated trainers carry out commands without sending an answer. */
  isMute: boolean
  /** Prints for the developer which command a device got. */
  report(device: string, text: string): void
}

export interface Device {
  /** Unique id by which programs know the device. */
  readonly id: string
  /** A single word that names the device in commands of `npm run simulator`, such as `on` and `off`. */
  readonly name: string
  readonly kind: DeviceKind
  /** Picks from everything that the simulated rider does what this device measures. */
  readings(ride: Ride): Readings
  /** Makes a trainer refuse commands from now on. Other devices don't have this method. */
  refuse?(): void
}

/** A command to a trainer, decoded. */
export interface TrainerCommand {
  text: string
  load?: Load
}

/**
 * Carries out a command to a simulated trainer, unless it's invalid or trainers are set to refuse commands. Returns whether it was carried
 * out.
 */
export function carryOut(world: World, trainer: string, command: TrainerCommand | undefined, bytes: Buffer): boolean {
  const text = command?.text ?? `command ${bytes.toString('hex')}`
  const isDone = command !== undefined && !world.refuses
  world.report(trainer, isDone ? text : `refuses ${text}`)
  if (isDone && command.load) world.rider.load = command.load
  return isDone
}
