// npm run sync:storm -- [--runs 100] [--seed 7]: tests how simulated computers synchronise their data while requests fail and processes
// die. --seed does a single run with this seed for the random numbers, otherwise there are many with different seeds. An odd seed gives the
// same run each time. With an even one all computers work at once at the end, so a fault may take a few tries to show again.
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { availableParallelism } from 'node:os'
import { fileURLToPath } from 'node:url'
import { parseArgs } from 'node:util'
import { createServer } from 'vite'
import { translations } from './translations.js'

const { values } = parseArgs({ options: { runs: { type: 'string' }, seed: { type: 'string' } } })
const runs = Number(values.runs ?? (values.seed ? 1 : 100))
if (values.seed) await run(Number(values.seed))
else await share(1 + Math.floor(Math.random() * 1_000_000))

/** @param {number} first */
async function run(first) {
  const { log } = console
  // The application's own log is silenced: it would fill the screen with errors that this test causes on purpose.
  for (const method of /** @type {const} */ (['log', 'debug', 'error', 'warn'])) console[method] = () => {}
  // Keeps the development server Vite open during the runs, as the application loads some of its modules only when they are first needed.
  const vite = await createServer({
    configFile: false,
    plugins: [translations()],
    logLevel: 'error',
    server: { middlewareMode: true, hmr: false, ws: false, watch: null },
    optimizeDeps: { noDiscovery: true },
  })
  const { storm } = await vite.ssrLoadModule('./tests/sync-storm.ts')
  for (let seed = first; seed < first + runs; seed++) {
    const { steps, faults } = await storm(seed, seed % 2 ? {} : { length: 20, rush: 10 })
    if (faults.length === 0) continue
    log([`\n${steps.join('\n')}\n`, ...faults, `\nThe same again: npm run sync:storm -- --seed ${seed}`].join('\n'))
    process.exit(1)
  }
  if (runs === 1) log('All equal')
  process.exit()
}

/**
 * Divides the runs among several processes at a time. Each does only a few runs, as a process needs more and more memory.
 * @param {number} first
 */
async function share(first) {
  const size = Math.min(25, Math.ceil(runs / availableParallelism()))
  const starts = Array.from({ length: Math.ceil(runs / size) }, (_, at) => at * size)
  /** @type {Set<import('node:child_process').ChildProcess>} */
  const parts = new Set()
  let hasFailed = false
  async function work() {
    for (let start = starts.shift(); start !== undefined && !hasFailed; start = starts.shift()) {
      const args = ['--seed', `${first + start}`, '--runs', `${Math.min(size, runs - start)}`]
      const part = spawn(process.execPath, [fileURLToPath(import.meta.url), ...args], { stdio: 'inherit' })
      parts.add(part)
      const [code] = await once(part, 'exit')
      parts.delete(part)
      if (code === 0) continue
      hasFailed = true
      for (const other of parts) other.kill()
    }
  }
  await Promise.all(Array.from({ length: availableParallelism() }, work))
  if (hasFailed) process.exit(1)
  console.log(`${runs} runs from seed ${first} on: all equal`)
}
