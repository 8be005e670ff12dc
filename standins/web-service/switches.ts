import { type Station, stations } from '../../src/groupride/room-service/protocol'
import { Refusal } from './resource'

/**
 * Limits a fault to some requests: by the beginning of their path, by their method, or to the next few. An empty object matches all
 * requests.
 */
interface Aim {
  path?: string
  method?: string
  times?: number
}

/**
 * Scenes: prepared results of the coaching service, for screens that are hard to reach by riding. Without a scene it reports nothing
 * special.
 */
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

/** Simulated faults of the service, its network and its clock, which can be switched while it runs. */
export interface Switches {
  /** Delay of each answer in milliseconds. */
  delay: number
  /** Drops all connections without an answer, also those of the hub. */
  offline: boolean
  /** Answers with an error status. A plain number is the status for all requests. */
  fail: ({ status: number } & Aim) | null
  /** Answers like a host on which the service is switched off. */
  stopped: boolean
  /** Seconds by which the service's clock is ahead. */
  clock: number
  /** Maximum number of ids in a batch, which the service tells clients. */
  batchSize: number | null
  scene: Scene | null
  /** Carries out requests, but drops the connection instead of answering. `true` means every request. */
  lose: Aim | null
  /** Omits every second row from the answer to a batch. */
  half: boolean
  /** Id of a row that is always refused. */
  refuse: number | string | null
  /** The server of the room service that can't be reached, as behind a firewall. */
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

/** Applies a change to the switches. Switches that the change doesn't name stay as they are; null switches one off. */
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

/** Tells whether a fault applies to this request, and counts it. */
export function meets(aim: Aim | null, method: string, path: string): boolean {
  if (!aim || aim.times === 0 || !path.startsWith(aim.path ?? '') || (aim.method ?? method) !== method) return false
  if (aim.times) aim.times--
  return true
}
