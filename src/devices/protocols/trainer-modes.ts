import { type StandardLevel, TrainerMode } from '../../enums/devices'

// Trainer modes in the format in which they are stored and sent to the embedded device service.

export interface ErgCommand {
  readonly Mode: TrainerMode.Erg
  /** Target in watts. */
  readonly Power: number
}

export interface ResistanceCommand {
  readonly Mode: TrainerMode.Resistance
  /** Resistance from 0 to 1. */
  readonly Scale: number
}

export interface StandardCommand {
  readonly Mode: TrainerMode.Standard
  readonly Level: StandardLevel
}

export type TrainerModeCommand = ErgCommand | ResistanceCommand | StandardCommand

/** The mode that a trainer is set to while a workout has no targets. If the resistance or level is missing, the application chooses one. */
export type TestMode = WithoutValue<ErgCommand> | WithoutValue<ResistanceCommand> | WithoutValue<StandardCommand>
type WithoutValue<Command extends TrainerModeCommand> = Pick<Command, 'Mode'> & Partial<Command>

/** A trainer mode with its target power, resistance or level, as the application sends it to a trainer. */
export interface TrainerModeRequest {
  readonly mode: TrainerMode
  readonly targetWatts?: number
  readonly scale?: number
  readonly level?: StandardLevel
}

export function trainerModeCommand({ mode, targetWatts, scale, level }: TrainerModeRequest): TrainerModeCommand {
  if (mode === TrainerMode.Erg && targetWatts !== undefined) return { Mode: mode, Power: targetWatts }
  if (mode === TrainerMode.Resistance && scale !== undefined) return { Mode: mode, Scale: scale }
  if (mode === TrainerMode.Standard && level !== undefined) return { Mode: mode, Level: level }
  throw new Error(`Attempted to apply unsupported trainer mode ${mode}`)
}
