import { type StandardLevel, TrainerMode } from '../../enums/devices'

// Trainer modes in the format of the embedded device service and of stored settings.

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

/** The trainer mode for workouts without targets. If the resistance or level is missing, the application chooses one. */
export type TestMode = WithoutValue<ErgCommand> | WithoutValue<ResistanceCommand> | WithoutValue<StandardCommand>
type WithoutValue<Command extends TrainerModeCommand> = Pick<Command, 'Mode'> & Partial<Command>

/** A trainer mode with its value, as requested by the application. */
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
