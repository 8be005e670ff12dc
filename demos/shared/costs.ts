import { readdirSync, readFileSync } from 'node:fs'

/** Processor time and memory that a process has used since it started. */
export interface Cost {
  name: string
  /** Processor time in seconds, added up over all cores. */
  seconds: number
  /** How often the system has woken the process from sleep. */
  wakes: number
  /** Memory of the process in megabytes. Memory that several processes share is divided among them. */
  megabytes: number
}

const ticksInSecond = 100

/** Processor time and memory of this process and all processes that it has started, by process id. Linux only. */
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

/**
 * Fields of the file `/proc/ID/stat`, in which Linux describes a process. They begin with the process's state; the name before it is
 * skipped, as it may contain spaces.
 */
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

/** Readable name of a process: what it does for the browser, or a program with its arguments. */
function nameOf(id: number) {
  const line = readFileSync(`/proc/${id}/cmdline`, 'utf8').replaceAll('\0', ' ')
  const kind = / --type=(\S+)(?:.* --utility-sub-type=(\S+))?/.exec(line)
  if (kind) return `browser: ${kind[2] ?? kind[1]}`
  return /\/([^/ ]+\.js( \w+)?)/.exec(line)?.[1] ?? (line.includes('--user-data-dir') ? 'browser' : line.slice(0, 60))
}
