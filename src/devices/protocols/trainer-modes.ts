import { type StandardLevel, TrainerMode } from '../../enums/devices'

// How a trainer is driven, as the embedded device service and stored settings have it.

export interface ErgCommand {
  readonly Mode: TrainerMode.Erg
  /** In watts. */
  readonly Power: number
}

export interface ResistanceCommand {
  readonly Mode: TrainerMode.Resistance
  /** From 0 to 1. */
  readonly Scale: number
}

export interface StandardCommand {
  readonly Mode: TrainerMode.Standard
  readonly Level: StandardLevel
}

export type TrainerModeCommand = ErgCommand | ResistanceCommand | StandardCommand

/** Without a value, whoever holds the trainer chooses one. */
export type TestMode = WithoutValue<ErgCommand> | WithoutValue<ResistanceCommand> | WithoutValue<StandardCommand>
type WithoutValue<Command extends TrainerModeCommand> = Pick<Command, 'Mode'> & Partial<Command>

/** What somebody wants of a trainer: the mode with its value. */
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
