// npm run sync:storm -- [--runs 100] [--seed 7]: without a seed, as many runs as are asked for, each with its own.
import { parseArgs } from 'node:util'
import { runnerImport } from 'vite'

const { values } = parseArgs({ options: { runs: { type: 'string', default: '100' }, seed: { type: 'string' } } })
const { log } = console
// What the application says about the faults that it's put through would fill the screen.
for (const method of /** @type {const} */ (['log', 'debug', 'error', 'warn'])) console[method] = () => {}

const { module } = await runnerImport('./tests/sync-storm.ts', { configFile: false, logLevel: 'error' })
const first = Number(values.seed ?? 1 + Math.floor(Math.random() * 1_000_000))
const runs = values.seed ? 1 : Number(values.runs)
for (let seed = first; seed < first + runs; seed++) {
  const { steps, faults } = await module.storm(seed)
  if (faults.length === 0) continue
  log([`\n${steps.join('\n')}\n`, ...faults, `\nThe same again: npm run sync:storm -- --seed ${seed}`].join('\n'))
  process.exit(1)
}
log(`${runs} runs from seed ${first} on: all equal`)
process.exit()
