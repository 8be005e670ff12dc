/** Seconds that a trainer needs to reach a higher (`up`) and a lower (`down`) power target. It receives its targets that much earlier. */
export interface TrainerTimeLeads {
  readonly up: number
  readonly down: number
}

const leads = (up: number, down: number): TrainerTimeLeads => ({ up, down })

/** Returns true when the trainer's name contains one of the words as a whole: "Flowtrainer" doesn't match "flow". */
const hasWord = (name: string, ...words: readonly string[]) =>
  words.some((word) => new RegExp(`(?<![a-z0-9])${word}(?![a-z0-9])`).test(name.toLowerCase()))

export const isTacxNeo = (name: string | null | undefined): boolean => /neo/i.test(name ?? '')

export function trainerTimeLeadsForName(name: string | null | undefined): TrainerTimeLeads {
  if (!name) return leads(2, 2)
  if (isTacxNeo(name)) return hasWord(name, 'bike') ? leads(2, 2) : leads(3, 3)
  if (hasWord(name, 'vortex', 'bushido', 'flow')) return leads(4, 4)
  if (hasWord(name, 'flux 2', 'flux-2', 'flux2')) return leads(2, 3)
  if (hasWord(name, 'suito')) return leads(3, 2)
  const isDirect = name === 'DR' || name === 'DI' || /diretox/.test(name.toLowerCase().replace(/[^a-z0-9]/g, ''))
  return isDirect || hasWord(name, 'direto', 'drivo', 'justo', 'stages') ? leads(3, 3) : leads(2, 2)
}

const elite = 86
const powerBeam = 9
const tacx = 89
const slowTacxModels = [2180, 2780, 2800, 2850, 2875, 2980]

/** Returns the seconds that an ANT+ trainer needs to reach a power target, by its manufacturer id and model number. */
export function trainerTimeLeadsForAnt(manufacturerId: number | undefined, modelNumber: number | undefined): TrainerTimeLeads {
  if (manufacturerId === elite && modelNumber === 23) return leads(5, 4)
  const isSlow = manufacturerId === elite || manufacturerId === powerBeam
  return isSlow || (manufacturerId === tacx && slowTacxModels.includes(modelNumber ?? 0)) ? leads(4, 4) : leads(3, 3)
}
