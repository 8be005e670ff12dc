import { readdirSync, readFileSync } from 'node:fs'

/** Resources that a process has used since it started. */
export interface Cost {
  name: string
  /** Processor time in seconds of a core. */
  seconds: number
  /** Number of times that the process was woken. */
  wakes: number
  /** Memory of the process, with its share of memory that several processes use. */
  megabytes: number
}

const ticksInSecond = 100

/** Costs by process id, for this process and all its descendants. Linux only. */
export function costsOf(root: number): Map<number, Cost> {
  const parents = new Map<number, number>()
  const costs = new Map<number, Cost>()
  for (const id of readdirSync('/proc').map(Number).filter(Boolean)) {
    try {
      parents.set(id, Number(fields(id)[1]))
    } catch {
      // The process has ended meanwhile.
    }
  }
  const isBelow = (id: number): boolean => id === root || (parents.has(id) && isBelow(parents.get(id)!))
  for (const id of parents.keys()) {
    if (!isBelow(id)) continue
    try {
      costs.set(id, costOf(id))
    } catch {}
  }
  return costs
}

/** Fields of the process's `stat` file, beginning with its state. The name before that may contain spaces. */
const fields = (id: number) =>
  readFileSync(`/proc/${id}/stat`, 'utf8')
    .replace(/^.*\) /s, '')
    .split(' ')

function costOf(id: number): Cost {
  const [userTime, systemTime] = fields(id).slice(11, 13).map(Number) as [number, number]
  const wakes = readdirSync(`/proc/${id}/task`).map((thread) => {
    const status = readFileSync(`/proc/${id}/task/${thread}/status`, 'utf8')
    return Number(/^voluntary_ctxt_switches:\s*(\d+)/m.exec(status)![1])
  })
  const memory = readFileSync(`/proc/${id}/smaps_rollup`, 'utf8')
  return {
    name: nameOf(id),
    seconds: (userTime + systemTime) / ticksInSecond,
    wakes: wakes.reduce((sum, count) => sum + count, 0),
    megabytes: Number(/^Pss:\s*(\d+)/m.exec(memory)![1]) / 1024,
  }
}

/** Name of a process: the kind of a browser process, or a program with its arguments. */
function nameOf(id: number) {
  const line = readFileSync(`/proc/${id}/cmdline`, 'utf8').replaceAll('\0', ' ')
  const kind = / --type=(\S+)(?:.* --utility-sub-type=(\S+))?/.exec(line)
  if (kind) return `browser: ${kind[2] ?? kind[1]}`
  return /\/([^/ ]+\.js( \w+)?)/.exec(line)?.[1] ?? (line.includes('--user-data-dir') ? 'browser' : line.slice(0, 60))
}
