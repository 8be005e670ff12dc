import { type Station, stations } from '../../src/groupride/room-service/protocol'
import { Refusal } from './resource'

/** Which requests a fault meets: those whose path begins so, of one method, and only the next few. Without any of this, all. */
interface Aim {
  path?: string
  method?: string
  times?: number
}

/** What coaching has to say, for screens that are hard to reach by riding. Without a scene all is well. */
export const scenes = [
  'adapt-plan',
  'better-workout',
  'close-workout',
  'cut-short',
  'fail',
  'ftp-adjustment',
  'ftp-changed',
  'ftp-test-needed',
  'ftp-viewed',
  'lower-ftp',
  'no-ftp-estimate',
  'red-day',
  'reveal-workout',
  'rpe-adaptation',
  'same-ftp',
  'specialty-phase',
  'stronger-workout',
  'struggle',
  'top-level',
  'yellow-day',
] as const
export type Scene = (typeof scenes)[number]

/** Faults of the service, its network and its clock, to be switched on and off while it runs. */
export interface Switches {
  /** Milliseconds before each answer. */
  delay: number
  /** Drops connections without an answer, those of the hub too. */
  offline: boolean
  /** Answers with an error status. A plain number is the status. */
  fail: ({ status: number } & Aim) | null
  /** Answers as the maker's host does while the service is switched off there. */
  stopped: boolean
  /** Seconds by which the service's clock is ahead. */
  clock: number
  /** How many ids the service asks clients to put into a batch. */
  batchSize: number | null
  scene: Scene | null
  /** Does what was asked and drops the connection instead of answering. `true` means every request. */
  lose: Aim | null
  /** Leaves every other record out of a batch. */
  half: boolean
  /** The id of a record that is always refused. */
  refuse: number | string | null
  /** The station of the room service that a firewall lets nobody reach. */
  blocked: Station | null
}

export type SwitchChange = {
  [name in keyof Switches]?: Switches[name] | (name extends 'fail' ? number : name extends 'lose' ? boolean : never)
}

const off: Switches = {
  delay: 0,
  offline: false,
  fail: null,
  stopped: false,
  clock: 0,
  batchSize: null,
  scene: null,
  lose: null,
  half: false,
  refuse: null,
  blocked: null,
}

const switchNames = Object.keys(off) as (keyof Switches)[]

/** Names that the change doesn't hold stay as they are; null switches off. */
export function changed(switches: Switches | undefined, change: SwitchChange): Switches {
  const unknown = Object.keys(change).find((name) => !(name in off))
  if (unknown) throw new Refusal(400, `There is no switch "${unknown}". There are: ${switchNames.join(', ')}`)
  const next: any = { ...off, ...switches }
  for (const [name, value] of Object.entries(change) as [keyof Switches, any][]) {
    if (name === 'fail' && typeof value === 'number') next.fail = { status: value }
    else if (name === 'lose' && typeof value === 'boolean') next.lose = value ? {} : null
    else next[name] = value ?? off[name]
  }
  const wrong = (['delay', 'clock'] as const).find((name) => !Number.isFinite(next[name]))
  if (wrong) throw new Refusal(400, `The switch "${wrong}" needs a number`)
  if (next.fail && !(next.fail.status >= 400 && next.fail.status <= 599))
    throw new Refusal(400, 'The switch "fail" needs a status from 400 to 599')
  if (next.scene && !scenes.includes(next.scene))
    throw new Refusal(400, `There is no scene "${next.scene}". There are: ${scenes.join(', ')}`)
  if (next.blocked && !(next.blocked in stations))
    throw new Refusal(400, `There is no station "${next.blocked}". There are: ${Object.keys(stations).join(', ')}`)
  return next
}

/** Whether the fault meets this request; counts it if so. */
export function meets(aim: Aim | null, method: string, path: string): boolean {
  if (!aim || aim.times === 0 || !path.startsWith(aim.path ?? '') || (aim.method ?? method) !== method) return false
  if (aim.times) aim.times--
  return true
}
